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

/** Changes with the day, for lists that say "Today" and "Yesterday". */
export function useToday(): string {
  const [today, setToday] = useState(() => new Date().toDateString())
  useEffect(() => {
    const timer = setInterval(() => setToday(new Date().toDateString()), MINUTE_MS)
    return () => clearInterval(timer)
  }, [])
  return today
}
