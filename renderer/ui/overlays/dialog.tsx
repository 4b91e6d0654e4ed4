// A dialog over the page, for a question or a task that the user has to finish first. When it closes, the focus returns to the
// element that had it before, unless the dialog has led to another place.

import { X } from 'lucide-react'
import * as Parts from 'radix-ui/dialog'
import { type ReactNode, useRef } from 'react'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { useClosing } from '../behaviour/close-dialogs.ts'
import { SilentBackground } from '../behaviour/inert-background.ts'
import { leaveOwnEscape } from '../behaviour/own-escape.ts'
import { classes } from '../classes.ts'
import { IconButton } from '../icon-button.tsx'
import { useLanguage } from '../language.ts'

const WIDTHS = { sm: 'max-w-100', md: 'max-w-140', lg: 'max-w-220' }

interface DialogProps {
  open: boolean
  /** Called for Escape, for the close button and for a click outside the dialog. */
  onClose: () => void
  /** Called in place of `onClose` when something leads the user to another place, if that must not count as their answer. */
  onLeave?: () => void
  /** Something is running. Escape and a click outside then don't close the dialog, but the close button does. */
  busy?: boolean
  /** A click outside doesn't close the dialog, because it would not come back. */
  isOnce?: boolean
  title: string
  description?: ReactNode
  /** A picture beside the title. */
  icon?: ReactNode
  /** The language of the dialog's texts, when it isn't that of the page. */
  lang?: InterfaceLanguage
  width?: keyof typeof WIDTHS
  /** Shows only the `children`, without header and footer. The title is for screen readers. */
  isBare?: boolean
  /** The dialog warns of something, so screen readers read it at once. */
  isAlert?: boolean
  children?: ReactNode
  /** The buttons; the one that confirms comes last. */
  footer?: ReactNode
  className?: string
}

export function Dialog({
  open,
  onClose,
  onLeave = onClose,
  busy,
  isOnce,
  title,
  description,
  icon,
  lang,
  width = 'sm',
  isBare,
  isAlert,
  children,
  footer,
  className,
}: DialogProps) {
  const behaviour = useDialogBehaviour(busy)
  useClosing(open && !busy, onLeave)
  return (
    <Parts.Root open={open} onOpenChange={(next) => !next && onClose()}>
      <Parts.Portal>
        <Parts.Overlay className="fixed inset-0 z-dialog animate-fade bg-black/30">
          <div className="above-toasts fixed inset-6 grid grid-cols-1 grid-rows-1 place-items-center">
            <Parts.Content
              // Without this, the library warns about a missing description.
              {...(description ? {} : { 'aria-describedby': undefined })}
              {...behaviour}
              {...(isOnce && { onPointerDownOutside: keepOpen })}
              {...(isAlert && { role: 'alertdialog' })}
              lang={lang}
              className={classes(
                'relative flex max-h-full w-full animate-appear flex-col rounded-xl bg-surface shadow-dialog outline-none',
                WIDTHS[width],
                className,
              )}
            >
              <SilentBackground />
              {isBare ? (
                <>
                  <Parts.Title className="sr-only">{title}</Parts.Title>
                  {children}
                </>
              ) : (
                <>
                  <header className="flex items-center gap-3 py-4.5 pr-12 pb-3 pl-5">
                    {icon}
                    <div className="min-w-0">
                      <Parts.Title className="text-lg font-semibold text-ink">{title}</Parts.Title>
                      {description && (
                        <Parts.Description className="mt-1 text-base text-muted">
                          {description}
                        </Parts.Description>
                      )}
                    </div>
                  </header>
                  {/* The margin and the padding leave room for the focus ring of a field at the top, which would be cut off. */}
                  {children && (
                    <div className="-mt-1 min-h-0 flex-1 overflow-y-auto px-5 pt-1 pb-5 empty:hidden">
                      {children}
                    </div>
                  )}
                  {footer && (
                    <footer className="flex justify-end gap-2 border-t border-line px-5 py-3">
                      {footer}
                    </footer>
                  )}
                  <CloseCross lang={lang} className="top-4" />
                </>
              )}
            </Parts.Content>
          </div>
        </Parts.Overlay>
      </Parts.Portal>
    </Parts.Root>
  )
}

/** The close button of a dialog or a drawer. Put it last, so that the focus starts in the content. */
export function CloseCross({ lang, className }: { lang?: InterfaceLanguage; className: string }) {
  const language = useLanguage()
  return (
    <Parts.Close asChild>
      <IconButton
        label={textIn(lang ?? language, { en: 'Close', zh: '关闭' })}
        size="sm"
        icon={<X size={15} />}
        className={classes('absolute right-3.5', className)}
      />
    </Parts.Close>
  )
}

/** Returns properties that decide when a dialog or a drawer closes by itself, and that give the focus back afterwards. */
export function useDialogBehaviour(busy = false) {
  // The library gives the focus back only to its own kind of button, so the element that opened the dialog is kept here.
  const opener = useRef<Element | null>(null)
  return {
    onOpenAutoFocus() {
      opener.current = document.activeElement
    },
    onCloseAutoFocus(event: Event) {
      event.preventDefault()
      // What the user has chosen in the dialog may have opened a page, which then has the focus already.
      const { activeElement, body } = document
      if (activeElement !== body && !activeElement?.matches('[role=dialog]')) return
      if (opener.current instanceof HTMLElement) opener.current.focus({ preventScroll: true })
    },
    onPointerDownOutside: busy ? keepOpen : keepOpenForToasts,
    onEscapeKeyDown: busy ? keepOpen : leaveOwnEscape,
  }
}

const keepOpen = (event: Event) => event.preventDefault()

// A toast lies above the dialog and often belongs to what the user did there. A click on its button must not close the dialog.
function keepOpenForToasts(event: CustomEvent<{ originalEvent: PointerEvent }>) {
  const target = event.detail.originalEvent.target
  if (target instanceof Element && target.closest('[data-toast]')) event.preventDefault()
}
