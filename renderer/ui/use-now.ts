import { useEffect, useState } from 'react'

const MINUTE_MS = 60_000

/** The current time, renewed every minute or faster, so that what is due turns overdue while one looks at it. */
export function useNow(everyMs = MINUTE_MS): Date {
  const [now, setNow] = useState(() => new Date())
  useEffect(() => {
    const timer = setInterval(() => setNow(new Date()), everyMs)
    return () => clearInterval(timer)
  }, [everyMs])
  return now
}
