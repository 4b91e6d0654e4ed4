import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { meetingOfSource } from '../../shared/memory-source.ts'
import { lineFromMeeting } from '../meetings/summary/keep-marks.ts'

/**
 * `shown` tells a memory to a model. What minutes have only for the user keeps their mark also when it is remembered, and "our new account"
 * may be what a guest has said.
 */
export function factLine({ source = '', body }: MemoryEntry, shown: string): string {
  const meeting = meetingOfSource(source)
  return meeting ? lineFromMeeting(meeting.id, body, `${shown} (said in a meeting)`) : shown
}
