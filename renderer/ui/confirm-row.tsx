// Asks before something is done that can't be undone, in the row of the button. The button to cancel appears where the first
// button was, so that neither a double click nor a second Enter confirms.

import { type ReactNode, useId, useState } from 'react'
import { focusAtOnce } from './behaviour/keep-focus.ts'
import { OWN_ESCAPE } from './behaviour/own-escape.ts'
import { Button } from './button.tsx'

interface ConfirmQuestionProps {
  /** The text of the first button: "Leave the team…". */
  ask: string
  /** The visible text of the first button, when `ask` is only for screen readers. */
  shortAsk?: string
  /** What will be lost, unless a text above says it already. */
  consequence?: ReactNode
  /** The text of the button that confirms: "Yes, leave". */
  confirm: string
  /** The text of the button that cancels: "Stay". */
  keep: string
  /** Replaces `confirm` while the action runs. */
  running?: string
  /** Set while another action runs. */
  disabled?: boolean
  /** Does the action and returns whether it worked. If not, the question stays open, so that the user can try again. */
  onConfirm: () => Promise<boolean>
  onClose: () => void
}

type ConfirmRowProps = Omit<ConfirmQuestionProps, 'onClose'> & Partial<Pick<ConfirmQuestionProps, 'onClose'>>

export function ConfirmRow({ onClose, ...question }: ConfirmRowProps) {
  const [isAsking, setAsking] = useState(false)

  function close() {
    setAsking(false)
    onClose?.()
  }

  if (isAsking) return <ConfirmQuestion {...question} onClose={close} />
  return (
    <div className="flex justify-end">
      <Button variant="danger" disabled={question.disabled} onClick={() => setAsking(true)}>
        {question.ask}
      </Button>
    </div>
  )
}

/** The question without its first button, for a list in which only one question is open at a time. */
export function ConfirmQuestion({
  ask,
  shortAsk = ask,
  consequence,
  confirm,
  keep,
  running,
  disabled,
  onConfirm,
  onClose,
}: ConfirmQuestionProps) {
  const id = useId()
  const [isRunning, setRunning] = useState(false)

  async function goAhead() {
    setRunning(true)
    const isDone = await onConfirm().catch(() => false)
    setRunning(false)
    if (isDone) onClose()
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out like this
    <div
      role="group"
      aria-label={ask}
      aria-describedby={consequence ? id : undefined}
      {...OWN_ESCAPE}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.preventDefault()
        if (!isRunning) onClose()
      }}
      className="flex flex-wrap items-center justify-end gap-2"
    >
      {consequence && (
        <p id={id} className="min-w-0 flex-1 basis-52 wrap-anywhere text-muted">
          {consequence}
        </p>
      )}
      <Button variant="danger" busy={isRunning} disabled={disabled} onClick={() => void goAhead()}>
        {isRunning ? (running ?? confirm) : confirm}
      </Button>
      <Button ref={focusAtOnce} disabled={isRunning} onClick={onClose}>
        {/* At least as wide as the first button, or the button that confirms would lie where the first click was. */}
        <span className="grid justify-items-center *:col-start-1 *:row-start-1">
          <span aria-hidden className="invisible">
            {shortAsk}
          </span>
          <span>{keep}</span>
        </span>
      </Button>
    </div>
  )
}
