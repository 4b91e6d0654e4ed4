import { useEffect, useState } from 'react'

const MINUTE_MS = 60_000

/** The current time, renewed every minute, so that what is due turns overdue while one looks at it. */
export function useNow(): Date {
  const [now, setNow] = useState(() => new Date())
  useEffect(() => {
    const timer = setInterval(() => setNow(new Date()), MINUTE_MS)
    return () => clearInterval(timer)
  }, [])
  return now
}
