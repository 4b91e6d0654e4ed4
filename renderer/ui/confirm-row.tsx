// For what can't be undone, in a row: the button only asks. In its place comes the way back, so that neither a double
// click nor a second Enter goes ahead.

import { type ReactNode, useId, useState } from 'react'
import { Button } from './button.tsx'

interface ConfirmRowProps {
  /** The button that asks: "Leave the team…". */
  ask: string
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
}

const takeFocus = (button: HTMLButtonElement | null) => button?.focus()

export function ConfirmRow({
  ask,
  consequence,
  confirm,
  keep,
  running,
  disabled,
  onConfirm,
}: ConfirmRowProps) {
  const question = useId()
  const [isAsking, setAsking] = useState(false)
  const [isRunning, setRunning] = useState(false)

  async function goAhead() {
    setRunning(true)
    const isDone = await onConfirm().catch(() => false)
    setRunning(false)
    if (isDone) setAsking(false)
  }

  if (!isAsking) {
    return (
      <div className="flex justify-end">
        <Button variant="danger" disabled={disabled} onClick={() => setAsking(true)}>
          {ask}
        </Button>
      </div>
    )
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out like this
    <div
      role="group"
      {...(consequence ? { 'aria-labelledby': question } : { 'aria-label': ask })}
      onKeyDown={(event) => event.key === 'Escape' && !isRunning && setAsking(false)}
      className="flex flex-wrap items-center justify-end gap-2"
    >
      {consequence && (
        <p id={question} className="min-w-0 flex-1 text-muted">
          {consequence}
        </p>
      )}
      <Button variant="danger" busy={isRunning} disabled={disabled} onClick={() => void goAhead()}>
        {isRunning ? (running ?? confirm) : confirm}
      </Button>
      <Button ref={takeFocus} disabled={isRunning} onClick={() => setAsking(false)}>
        {keep}
      </Button>
    </div>
  )
}
