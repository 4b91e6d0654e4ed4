// What the assistant would find at a check-in, in short. If nothing has changed since its last look, it needn't look again.

import { createHash } from 'node:crypto'
import type { CalendarEvent } from '../../../shared/contract/calendar.ts'
import type { Todo } from '../../../shared/contract/todos.ts'
import { atLocal, dayOf, minutesOf } from '../../../shared/dates/days.ts'
import { eventStart } from '../../../shared/dates/event-times.ts'
import { getOwnEvents } from '../../calendar/upcoming.ts'
import { listMeetings } from '../../meetings/meeting-store.ts'
import { listOpenActions } from '../../tasks/action-items.ts'
import { readSchedules } from '../../tasks/schedules/schedule-store.ts'
import { listTodos } from '../../tasks/todos.ts'

const CALENDAR_AGE_MS = 15 * 60 * 1000
const MEETINGS = 10

export interface Snapshot {
  fingerprint: string
  /** There is nothing that could need the user's attention. */
  isEmpty: boolean
}

/** `nextLookAt` is when the assistant looks again. What comes up before then is soon. */
export async function worldSnapshot(checklist: string, nextLookAt: number): Promise<Snapshot> {
  const [actions, meetings, soon] = await Promise.all([
    listOpenActions(),
    listMeetings(MEETINGS),
    eventsBefore(nextLookAt),
  ])
  const todos = listTodos()
  const parts = [
    todos.map((todo) => [todo.id, todo.doneAt, todo.doneAt ? '' : dueBucket(todo, nextLookAt)]),
    actions.map(({ meetingId, key }) => [meetingId, key]),
    meetings.map(({ id, status, endedAt }) => [id, status, endedAt]),
    // A schedule counts by what it is. When it runs next changes every day.
    readSchedules().map(({ id, enabled, spec }) => [id, enabled, spec]),
    soon.map(({ id, title, startISO }) => [id ?? title, startISO]),
    checklist,
  ]
  const isEmpty = todos.every(({ doneAt }) => doneAt) && actions.length === 0 && soon.length === 0
  return { fingerprint: createHash('sha1').update(JSON.stringify(parts)).digest('hex'), isEmpty }
}

/** Changes on the day on which a to-do is due, when it can't wait for the next look, and again when it is overdue. */
function dueBucket(
  { dueDate, dueTime = '' }: Todo,
  nextLookAt: number,
): 'none' | 'overdue' | 'soon' | 'today' | 'later' {
  if (!dueDate) return 'none'
  const [day, now, time] = [dueDate.slice(0, 10), Date.now(), minutesOf(dueTime)]
  const isToday = day === dayOf(now)
  if (isToday && time === null) return 'today'
  const dueAt = atLocal(day, time ?? 24 * 60)
  if (dueAt <= now) return 'overdue'
  if (dueAt <= nextLookAt) return 'soon'
  return isToday ? 'today' : 'later'
}

/** The events of today that begin before the next look. */
async function eventsBefore(nextLookAt: number): Promise<CalendarEvent[]> {
  const events = await getOwnEvents({ maxAgeMs: CALENDAR_AGE_MS })
  const today = dayOf(Date.now())
  return events.filter((event) => eventStart(event) <= nextLookAt && dayOf(eventStart(event)) <= today)
}
