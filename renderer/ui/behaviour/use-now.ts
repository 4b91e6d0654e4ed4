import { useEffect, useState } from 'react'

const MINUTE_MS = 60_000

/**
 * Returns the current time and updates it regularly, so that a screen that stays open shows for instance when a task is overdue.
 */
export function useNow(everyMs = MINUTE_MS): Date {
  const [now, setNow] = useState(() => new Date())
  useEffect(() => {
    const timer = setInterval(() => setNow(new Date()), everyMs)
    return () => clearInterval(timer)
  }, [everyMs])
  return now
}

/** Returns the current day. The component is drawn again when it changes, so that "Today" and "Yesterday" stay right. */
export function useToday(): string {
  const [today, setToday] = useState(() => new Date().toDateString())
  useEffect(() => {
    const timer = setInterval(() => setToday(new Date().toDateString()), MINUTE_MS)
    return () => clearInterval(timer)
  }, [])
  return today
}
