// A panel at the right edge of the window, for something that the user looks at beside the current screen, such as a list. It
// closes with Escape, its close button or a click outside.

import { ArrowLeft } from 'lucide-react'
import * as Parts from 'radix-ui/dialog'
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { useClosing } from '../behaviour/close-dialogs.ts'
import { SilentBackground } from '../behaviour/inert-background.ts'
import { classes } from '../classes.ts'
import { IconButton } from '../icon-button.tsx'
import { CloseCross, useDialogBehaviour } from './dialog.tsx'

interface DrawerProps {
  onClose: () => void
  title: string
  /** Buttons beside the title. */
  actions?: ReactNode
  /** Stays visible below the scrolling content. */
  foot?: ReactNode
  /** A page inside the drawer, such as one item of the list. It covers the content until the user goes back. */
  inner?: InnerPage | null
  children: ReactNode
}

interface InnerPage {
  title: string
  /** The label of the button that goes back. Escape does the same. */
  back: string
  onBack: () => void
  content: ReactNode
}

/** The drawer is open while this component is on the page. */
export function Drawer({ onClose, title, actions, foot, inner, children }: DrawerProps) {
  const behaviour = useDialogBehaviour()
  useClosing(true, onClose)
  useFocusReturn(!!inner)

  function stepBack(event: KeyboardEvent) {
    behaviour.onEscapeKeyDown(event)
    if (!inner || event.defaultPrevented) return
    event.preventDefault()
    inner.onBack()
  }

  return (
    <Parts.Root open onOpenChange={(next) => !next && onClose()}>
      <Parts.Portal>
        <Parts.Overlay className="fixed inset-0 z-dialog animate-fade bg-black/20" />
        <Parts.Content
          aria-describedby={undefined}
          {...behaviour}
          onEscapeKeyDown={stepBack}
          className="beside-toasts fixed inset-y-2 right-2 z-dialog max-md:above-toasts flex w-110 max-w-[calc(100vw-16px)] animate-arrive flex-col rounded-lg bg-surface shadow-dialog outline-none"
        >
          <SilentBackground />
          <header className="flex min-h-13 shrink-0 items-center gap-2 border-b border-line py-2.5 pr-12 pl-5">
            {inner && (
              <IconButton
                label={inner.back}
                icon={<ArrowLeft size={16} />}
                onClick={inner.onBack}
                className="-ml-2"
              />
            )}
            <Parts.Title className="min-w-0 flex-1 truncate text-lg font-semibold text-ink">
              {inner?.title ?? title}
            </Parts.Title>
            {/* These buttons are only hidden, not removed: the focus returns to one of them if it has opened the inner page. */}
            <div className={classes('flex shrink-0 items-center gap-2', inner && 'invisible')}>{actions}</div>
          </header>
          <div className="relative min-h-0 flex-1">
            {/* The content stays on the page behind the inner one, so that a long list is still scrolled to the same place. */}
            <div inert={!!inner} className="flex h-full flex-col">
              <div className="min-h-0 flex-1 overflow-y-auto px-5 py-4">{children}</div>
              {foot && <footer className="border-t border-line px-5 py-3">{foot}</footer>}
            </div>
            {inner && <Inner title={inner.title}>{inner.content}</Inner>}
          </div>
          <CloseCross className="top-3.5" />
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  )
}

/** When the inner page closes, gives the focus back to the element that opened it. */
function useFocusReturn(isInside: boolean) {
  const opener = useRef<HTMLElement | null>(null)
  useLayoutEffect(() => {
    // There is no such element when the drawer was opened together with its inner page.
    if (isInside) opener.current = document.querySelector('[role=dialog] :focus')
    else opener.current?.focus({ preventScroll: true })
  }, [isInside])
}

function Inner({ title, children }: { title: string; children: ReactNode }) {
  const page = useRef<HTMLElement>(null)
  useEffect(() => {
    // A field of the page may have taken the focus already.
    if (!page.current!.contains(document.activeElement)) page.current!.focus()
  }, [])
  return (
    <section
      ref={page}
      aria-label={title}
      tabIndex={-1}
      className="absolute inset-0 animate-fade overflow-y-auto rounded-b-lg bg-surface px-5 py-4 outline-none"
    >
      {children}
    </section>
  )
}
