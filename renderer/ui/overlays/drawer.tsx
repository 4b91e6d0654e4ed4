// A part of the application that is looked into beside what one does, such as a list that belongs to the screen. It comes
// in from the right and goes with Escape, its cross or a press outside.

import { ArrowLeft } from 'lucide-react'
import * as Parts from 'radix-ui/dialog'
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { classes } from '../classes.ts'
import { IconButton } from '../icon-button.tsx'
import { CloseCross, useManners } from './dialog.tsx'

interface DrawerProps {
  onClose: () => void
  title: string
  /** The language of its texts, when it isn't that of the page. */
  lang?: InterfaceLanguage
  /** Beside the title: what concerns the whole. */
  actions?: ReactNode
  /** Stays in sight below what scrolls. */
  foot?: ReactNode
  /** What was opened in the drawer: it lies over the rest until one goes back. */
  inner?: InnerPage | null
  children: ReactNode
}

interface InnerPage {
  title: string
  /** What the button says that leads back; Escape does the same. */
  back: string
  onBack: () => void
  content: ReactNode
}

/** Open for as long as it is drawn. */
export function Drawer({ onClose, title, lang, actions, foot, inner, children }: DrawerProps) {
  const manners = useManners()
  useReturn(!!inner)

  function stepBack(event: KeyboardEvent) {
    manners.onEscapeKeyDown(event)
    if (!inner || event.defaultPrevented) return
    event.preventDefault()
    inner.onBack()
  }

  return (
    <Parts.Root open onOpenChange={(next) => !next && onClose()}>
      <Parts.Portal>
        <Parts.Overlay className="no-drag fixed inset-0 z-dialog animate-fade bg-black/20" />
        <Parts.Content
          aria-describedby={undefined}
          {...manners}
          onEscapeKeyDown={stepBack}
          lang={lang}
          className="no-drag fixed inset-y-2 right-2 z-dialog flex w-110 max-w-[calc(100vw-16px)] animate-arrive flex-col rounded-lg bg-surface shadow-dialog outline-none"
        >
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
            {/* One of them may have opened the inner page, and gets the focus back. */}
            <div className={classes('flex shrink-0 items-center gap-2', inner && 'invisible')}>{actions}</div>
          </header>
          <div className="relative min-h-0 flex-1">
            {/* It stays as it was, so that one comes back to the same place of a long list. */}
            <div inert={!!inner} className="flex h-full flex-col">
              <div className="min-h-0 flex-1 overflow-y-auto px-5 py-4">{children}</div>
              {foot && <footer className="border-t border-line px-5 py-3">{foot}</footer>}
            </div>
            {inner && <Inner title={inner.title}>{inner.content}</Inner>}
          </div>
          <CloseCross lang={lang} className="top-3.5" />
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  )
}

/** Gives the focus back to what had opened the inner page. */
function useReturn(isInside: boolean) {
  const opener = useRef<HTMLElement | null>(null)
  useLayoutEffect(() => {
    // A drawer that opens with its inner page has no such opener.
    if (isInside) opener.current = document.querySelector('[role=dialog] :focus')
    else opener.current?.focus({ preventScroll: true })
  }, [isInside])
}

function Inner({ title, children }: { title: string; children: ReactNode }) {
  const page = useRef<HTMLElement>(null)
  useEffect(() => {
    // A field in it may have taken the focus already.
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
