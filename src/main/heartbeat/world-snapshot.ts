// What the assistant would find at a check-in, in short. If nothing has changed since its last look, it needn't look again.

import { createHash } from 'node:crypto'
import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import type { Todo } from '../../shared/contract/todos.ts'
import { eventStart } from '../../shared/dates/event-times.ts'
import { localDateStamp } from '../../shared/text.ts'
import { getUpcoming } from '../calendar/upcoming.ts'
import { listMeetings } from '../meetings/meeting-store.ts'
import { listOpenActions } from '../tasks/action-items.ts'
import { readSchedules } from '../tasks/schedules/schedule-store.ts'
import { listTodos } from '../tasks/todos.ts'
import { hasOwnWishes } from './checklist.ts'

const SOON_MS = 90 * 60 * 1000
const CALENDAR_AGE_MS = 15 * 60 * 1000
const MEETINGS = 10

export interface Snapshot {
  fingerprint: string
  /** There is nothing that could need the user's attention. */
  isEmpty: boolean
}

export async function worldSnapshot(checklist: string): Promise<Snapshot> {
  const [actions, meetings, soon] = await Promise.all([
    listOpenActions(),
    listMeetings(MEETINGS),
    soonEvents(),
  ])
  const todos = listTodos()
  const parts = [
    todos.map(({ id, doneAt, dueDate }) => [id, doneAt, doneAt ? '' : dueBucket(dueDate)]),
    actions.map(({ meetingId, key }) => [meetingId, key]),
    meetings.map(({ id, status, endedAt }) => [id, status, endedAt]),
    // A schedule counts by what it is. When it runs next changes every day.
    readSchedules().map(({ id, enabled, spec }) => [id, enabled, spec]),
    soon.map(({ id, title, startISO }) => [id ?? title, startISO]),
    checklist,
  ]
  const isEmpty =
    todos.every(({ doneAt }) => doneAt) &&
    actions.length === 0 &&
    soon.length === 0 &&
    !hasOwnWishes(checklist)
  return { fingerprint: createHash('sha1').update(JSON.stringify(parts)).digest('hex'), isEmpty }
}

/** Changes when a to-do becomes due, and again when it is overdue. */
function dueBucket(dueDate: Todo['dueDate']): 'none' | 'overdue' | 'today' | 'later' {
  if (!dueDate) return 'none'
  const [day, today] = [dueDate.slice(0, 10), localDateStamp()]
  if (day === today) return 'today'
  return day < today ? 'overdue' : 'later'
}

async function soonEvents(): Promise<CalendarEvent[]> {
  const { events } = await getUpcoming(false, { maxAgeMs: CALENDAR_AGE_MS })
  const latest = Date.now() + SOON_MS
  return events.filter((event) => eventStart(event) <= latest)
}
