import { setTimeout as wait } from 'node:timers/promises'
import type { Figure } from './figure.ts'
import { processorSecondsOf } from './process-cost.ts'
import { endMeeting, startMeeting } from './running-meeting.ts'
import type { Subject } from './subject.ts'

const WATCHED_MS = 30_000
/** The windows that open with the meeting are none of its running costs. */
const SETTLING_MS = 5000

/** Everything that the core does while a meeting runs, with all that surrounds a recording switched on. */
export async function measureRecordingCost(subject: Subject): Promise<Figure[]> {
  const id = await startMeeting(subject)
  await wait(SETTLING_MS)
  const before = processorSecondsOf(subject.pid())
  await wait(WATCHED_MS)
  const used = processorSecondsOf(subject.pid()) - before
  await endMeeting(subject, id)
  const share = (used * 1000 * 100) / WATCHED_MS
  return [{ name: 'Processor time of the core in a meeting', value: share, unit: '%', limit: 1.5 }]
}
