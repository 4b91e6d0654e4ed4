// Draws a toast: a short message at the bottom of the main window, with a button if there is something to do. To show one,
// screens call `showActionToast`.

import { CircleAlert } from 'lucide-react'
import { classes } from '../classes.ts'

interface ToastPillProps {
  text: string
  isError?: boolean
  /** The toast stands higher, so that another one has room below it. */
  isLifted?: boolean
  action?: { label: string; run: () => void }
}

// While a dialog is open, the page ignores the pointer. The class `pointer-events-auto` keeps the toast's button working.
export function ToastPill({ text, isError = false, isLifted = false, action }: ToastPillProps) {
  return (
    <div
      data-toast
      role={isError ? 'alert' : 'status'}
      className={classes(
        'no-drag pointer-events-auto fixed left-1/2 z-toast flex w-max max-w-[min(460px,calc(100vw-48px))] -translate-x-1/2',
        'animate-appear items-center gap-2.5 rounded-xl py-2 pl-4 text-base shadow-float select-text',
        isLifted ? 'above-page-bottom-14' : 'above-page-bottom-0',
        action ? 'pr-2' : 'pr-4',
        isError ? 'bg-accent text-on-accent' : 'bg-ink text-surface',
      )}
    >
      {isError && <CircleAlert size={15} className="shrink-0" aria-hidden />}
      <span className="min-w-0 text-pretty wrap-anywhere">{text}</span>
      {action && (
        <button
          type="button"
          onClick={action.run}
          className="shrink-0 rounded-md bg-surface/16 px-2.5 py-1 font-medium transition-colors hover:bg-surface/28"
        >
          {action.label}
        </button>
      )}
    </div>
  )
}
