import { vi } from 'vitest'
import { beat } from '../main/heartbeat/heartbeat.ts'

/** Lets time pass until a local time, with a beat of the heartbeat each minute, or in larger steps. The clock must be a fake one. */
export async function playUntil(local: string, minutes = 1): Promise<void> {
  const until = new Date(local).getTime()
  while (Date.now() < until) {
    vi.setSystemTime(Math.min(until, Date.now() + minutes * 60_000))
    await beat()
  }
}
