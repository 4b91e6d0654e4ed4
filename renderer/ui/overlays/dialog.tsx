// A question or a task that has to be finished before the user goes on. It gives the focus back when it closes.

import { X } from 'lucide-react'
import * as Parts from 'radix-ui/dialog'
import { type ReactNode, useRef } from 'react'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { classes } from '../classes.ts'
import { IconButton } from '../icon-button.tsx'

const WIDTHS = { sm: 'max-w-100', md: 'max-w-140', lg: 'max-w-220' }

interface DialogProps {
  open: boolean
  /** Escape, the close button, or a press outside. */
  onClose: () => void
  /** Something runs that Escape or a press outside should not hide; the close button still does. */
  busy?: boolean
  title: string
  description?: ReactNode
  /** The language of its texts, when it isn't that of the page. */
  lang?: InterfaceLanguage
  width?: keyof typeof WIDTHS
  /** Nothing but what the dialog holds; the title is for screen readers alone. */
  isBare?: boolean
  /** It warns of something, and a screen reader says so at once. */
  isAlert?: boolean
  children?: ReactNode
  /** The buttons, the one that goes on last. */
  footer?: ReactNode
  className?: string
}

export function Dialog({
  open,
  onClose,
  busy,
  title,
  description,
  lang,
  width = 'sm',
  isBare,
  isAlert,
  children,
  footer,
  className,
}: DialogProps) {
  const manners = useManners(busy)
  return (
    <Parts.Root open={open} onOpenChange={(next) => !next && onClose()}>
      <Parts.Portal>
        <Parts.Overlay className="no-drag fixed inset-0 z-dialog grid animate-fade place-items-center overflow-y-auto bg-black/30 p-6">
          <Parts.Content
            // Without a description the library would warn about the missing one.
            {...(description ? {} : { 'aria-describedby': undefined })}
            {...manners}
            {...(isAlert && { role: 'alertdialog' })}
            lang={lang}
            className={classes(
              'relative flex max-h-[calc(100vh-48px)] w-full animate-appear flex-col rounded-xl bg-surface shadow-dialog outline-none',
              WIDTHS[width],
              className,
            )}
          >
            {isBare ? (
              <>
                <Parts.Title className="sr-only">{title}</Parts.Title>
                {children}
              </>
            ) : (
              <>
                <header className="py-4.5 pr-12 pb-3 pl-5">
                  <Parts.Title className="text-lg font-semibold text-ink">{title}</Parts.Title>
                  {description && (
                    <Parts.Description className="mt-1 text-base text-muted">{description}</Parts.Description>
                  )}
                </header>
                {/* A field at its very top has a ring, which must not be cut off. */}
                {children && (
                  <div className="-mt-1 min-h-0 flex-1 overflow-y-auto px-5 pt-1 pb-5 empty:hidden">
                    {children}
                  </div>
                )}
                {footer && (
                  <footer className="flex justify-end gap-2 border-t border-line px-5 py-3">{footer}</footer>
                )}
                <CloseCross lang={lang} className="top-4" />
              </>
            )}
          </Parts.Content>
        </Parts.Overlay>
      </Parts.Portal>
    </Parts.Root>
  )
}

/** Stands last in what it closes, so that the focus starts in the content. */
export function CloseCross({ lang = 'en', className }: { lang?: InterfaceLanguage; className: string }) {
  return (
    <Parts.Close asChild>
      <IconButton
        label={textIn(lang, { en: 'Close', zh: '关闭' })}
        size="sm"
        icon={<X size={15} />}
        className={classes('absolute right-3.5', className)}
      />
    </Parts.Close>
  )
}

/** When what lies over the page closes, and where the focus goes then. */
export function useManners(busy = false) {
  // The library only knows buttons of its own as what opened a dialog.
  const opener = useRef<Element | null>(null)
  return {
    onOpenAutoFocus() {
      opener.current = document.activeElement
    },
    onCloseAutoFocus(event: Event) {
      event.preventDefault()
      if (opener.current instanceof HTMLElement) opener.current.focus({ preventScroll: true })
    },
    onPointerDownOutside: busy ? keepOpen : keepOpenForToasts,
    onEscapeKeyDown: busy ? keepOpen : keepOpenForTyping,
  }
}

const keepOpen = (event: Event) => event.preventDefault()

// A field can have a list of its own to close.
function keepOpenForTyping(event: KeyboardEvent) {
  const isInList = event.target instanceof Element && event.target.matches('[aria-autocomplete=list]')
  if (isInList) event.preventDefault()
}

// A toast lies above the dialog and answers what the user did in it: pressing its button doesn't mean "close".
function keepOpenForToasts(event: CustomEvent<{ originalEvent: PointerEvent }>) {
  const target = event.detail.originalEvent.target
  if (target instanceof Element && target.closest('[data-toast]')) event.preventDefault()
}
