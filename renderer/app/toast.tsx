// Short confirmations and failures at the bottom of the main window. Pages of other windows show none.

import { useCallback, useEffect, useState } from 'react'
import { TEXT_FIELD } from '../ui/behaviour/text-field.ts'
import { useVisible } from '../ui/behaviour/use-visible.ts'
import { languageNow } from '../ui/language.ts'
import { ToastPill } from '../ui/overlays/toast-pill.tsx'
import { friendlyError } from './error-text.ts'

const ACTION_TOAST_EVENT = 'ombrel-action-toast'
/** While a toast has a button with one of these labels, Ctrl+Z and ⌘Z press it. */
const UNDO = { en: 'Undo', zh: '撤销' }

const SHOWN_MS = 2600
const SHOWN_WITH_ACTION_MS = 7000
/** Long sentences stay longer, so that there is time to read them. */
const READING_MS_PER_CHARACTER = 50

interface ToastAction {
  label: string
  run: () => void
}

export interface ActionToastDetail {
  text: string
  tone: 'success' | 'warning' | 'error'
  action?: ToastAction
}

export function showActionToast(
  text: string,
  tone: ActionToastDetail['tone'] = 'success',
  action?: ToastAction,
): void {
  const detail: ActionToastDetail = { text, tone, action }
  window.dispatchEvent(new CustomEvent(ACTION_TOAST_EVENT, { detail }))
}

interface Undo {
  undo: () => unknown
  /** What the user is told when the core refuses the undo. The toast then offers to try again. */
  refused?: string
}

/** Says what was done, with a button that undoes it. */
export function showUndoToast(text: string, undo: Undo, tone: ActionToastDetail['tone'] = 'success'): void {
  const { refused } = undo
  async function run() {
    try {
      await undo.undo()
    } catch (error) {
      if (!refused) throw error
      showUndoToast(friendlyError(error, refused), undo, 'error')
    }
  }
  showActionToast(text, tone, { label: UNDO[languageNow()], run: () => void run() })
}

/** Says what went wrong: in the core's words if they are written for users, else with the fallback. */
export function showFailure(error: unknown, fallback: string): void {
  showActionToast(friendlyError(error, fallback), 'error')
}

/**
 * Returns the toasts that are still to be shown, the first of which is on the screen. A new one replaces the one before it at once.
 * But warnings are told only once, some of them at the same moment, so a warning that was replaced comes again afterwards.
 */
export function withToast(toasts: ActionToastDetail[], next: ActionToastDetail): ActionToastDetail[] {
  return [next, ...toasts.filter(({ tone, text }) => tone === 'warning' && text !== next.text)]
}

export function ActionToast() {
  const [toasts, setToasts] = useState<ActionToastDetail[]>([])
  const toast = toasts[0]
  const close = useCallback(
    (shown: ActionToastDetail) => setToasts((others) => others.filter((other) => other !== shown)),
    [],
  )

  useEffect(() => {
    const show = (event: Event) => {
      const { detail } = event as CustomEvent<ActionToastDetail>
      if (detail.text) setToasts((others) => withToast(others, detail))
    }
    window.addEventListener(ACTION_TOAST_EVENT, show)
    return () => window.removeEventListener(ACTION_TOAST_EVENT, show)
  }, [])

  // A toast that appears while the window is hidden waits until the user can see it.
  const isVisible = useVisible()
  useEffect(() => {
    if (!toast || !isVisible) return
    const least = toast.action ? SHOWN_WITH_ACTION_MS : SHOWN_MS
    const timer = setTimeout(
      () => close(toast),
      Math.max(least, toast.text.length * READING_MS_PER_CHARACTER),
    )
    return () => clearTimeout(timer)
  }, [toast, isVisible, close])

  // The toast closes before its action runs, because the action may show another toast.
  const act = useCallback(
    (shown: ActionToastDetail) => {
      close(shown)
      shown.action?.run()
    },
    [close],
  )

  useEffect(() => {
    if (!toast?.action || !Object.values(UNDO).includes(toast.action.label)) return
    const undo = (event: KeyboardEvent) => {
      if (!isUndoKey(event)) return
      event.preventDefault()
      act(toast)
    }
    window.addEventListener('keydown', undo)
    return () => window.removeEventListener('keydown', undo)
  }, [toast, act])

  // This element is always there, even without a toast: when a dialog opens, it hides everything else from screen readers, except
  // elements with `aria-live` that exist already.
  return (
    <div
      aria-live="polite"
      className="toast-place pointer-events-none fixed inset-x-6 above-page-bottom-0 z-toast flex min-h-14 items-end justify-center"
    >
      {toast && (
        <ToastPill
          text={toast.text}
          isError={toast.tone === 'error'}
          action={toast.action && { label: toast.action.label, run: () => act(toast) }}
        />
      )}
    </div>
  )
}

/** In a text field, Ctrl+Z undoes the typing instead. */
function isUndoKey({ key, metaKey, ctrlKey, shiftKey, target }: KeyboardEvent): boolean {
  const isUndo = key.toLowerCase() === 'z' && (metaKey || ctrlKey) && !shiftKey
  return isUndo && !(target as Element).closest(TEXT_FIELD)
}
