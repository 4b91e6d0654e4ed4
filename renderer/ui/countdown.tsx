/** A countdown inside a sentence. Screen readers read the sentence once, and not again each second. */
export function Countdown({ children }: { children: string }) {
  return (
    <span role="timer" aria-live="off" className="tabular-nums">
      {children}
    </span>
  )
}
