// Draws a toast: a short message at the bottom of the main window, with a button if there is something to do. To show one,
// screens call `showActionToast`.

import { CircleAlert } from 'lucide-react'
import { classes } from '../classes.ts'

interface ToastPillProps {
  text: string
  isError?: boolean
  action?: { label: string; run: () => void }
}

// While a dialog is open, the page ignores the pointer. The class `pointer-events-auto` keeps the toast's button working.
export function ToastPill({ text, isError = false, action }: ToastPillProps) {
  return (
    <div
      data-toast
      role={isError ? 'alert' : 'status'}
      className={classes(
        'no-drag pointer-events-auto flex max-w-115 animate-appear items-center gap-2.5 rounded-xl py-2 pl-4 text-base',
        'shadow-float select-text',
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
