// For what can't be undone, in a row: the button only asks. In its place comes the way back, so that neither a second
// click nor a second Enter goes ahead.

import { type ReactNode, useId, useState } from 'react'
import { Button } from './button.tsx'

interface ConfirmQuestionProps {
  /** The button that asks: "Leave the team…". */
  ask: string
  /** What stands on it, where `ask` is only its spoken name. */
  shortAsk?: string
  /** What will be lost, unless the text above says it already. */
  consequence?: ReactNode
  /** The button that goes ahead: "Yes, leave". */
  confirm: string
  /** The way back: "Stay". */
  keep: string
  /** In place of `confirm` while it runs. */
  running?: string
  /** Something else runs. */
  disabled?: boolean
  /** Answers whether it was done; else the question stays, for another try. */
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

const takeFocus = (button: HTMLButtonElement | null) => button?.focus()

/** By itself for a list, in which one question is open at a time. */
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
      onKeyDown={(event) => event.key === 'Escape' && !isRunning && onClose()}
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
      <Button ref={takeFocus} disabled={isRunning} onClick={onClose}>
        {/* At least as wide as the button that asked, or the other one would reach into its place. */}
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
