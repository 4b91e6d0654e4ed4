// A part of the application that is looked into beside what one does, such as a list that belongs to the screen. It comes
// in from the right and goes with Escape, its cross or a press outside.

import { X } from 'lucide-react'
import { Dialog as Parts } from 'radix-ui'
import type { ReactNode } from 'react'
import { useManners } from './dialog.tsx'
import { IconButton } from './icon-button.tsx'

interface DrawerProps {
  onClose: () => void
  title: string
  /** Beside the title: what concerns the whole. */
  actions?: ReactNode
  children: ReactNode
}

/**
 * Open for as long as it is drawn.
 * @awaited
 */
export function Drawer({ onClose, title, actions, children }: DrawerProps) {
  const manners = useManners()
  return (
    <Parts.Root open onOpenChange={(next) => !next && onClose()}>
      <Parts.Portal>
        <Parts.Overlay className="no-drag fixed inset-0 z-dialog animate-fade bg-black/20" />
        <Parts.Content
          aria-describedby={undefined}
          {...manners}
          className="no-drag fixed inset-y-2 right-2 z-dialog flex w-110 max-w-[calc(100vw-16px)] animate-arrive flex-col rounded-lg bg-surface shadow-dialog outline-none"
        >
          <header className="flex min-h-13 shrink-0 items-center gap-2 border-b border-line py-2.5 pr-12 pl-5">
            <Parts.Title className="min-w-0 flex-1 truncate text-lg font-semibold text-ink">
              {title}
            </Parts.Title>
            {actions}
          </header>
          <div className="min-h-0 flex-1 overflow-y-auto px-5 py-4">{children}</div>
          {/* Last, so that the focus starts in the drawer's own content. */}
          <Parts.Close asChild>
            <IconButton
              label="Close"
              size="sm"
              icon={<X size={15} />}
              className="absolute top-3.5 right-3.5"
            />
          </Parts.Close>
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  )
}
