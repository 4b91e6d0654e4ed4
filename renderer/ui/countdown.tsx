/** In a sentence that is read out when it appears. What follows each second is only seen. */
export function Countdown({ children }: { children: string }) {
  return (
    <span role="timer" aria-live="off" className="tabular-nums">
      {children}
    </span>
  )
}
