// A call that moves or cancels an event names it by an id, which says nothing to the user.

import { stampOf } from '../../../shared/dates/day-labels.ts'
import { inOneLine } from '../../../shared/text.ts'
import { list, record, text } from '../../../shared/untrusted.ts'
import { isGoogleRun } from '../tools/google-calls.ts'
import { parseSkillCall, type SkillCall } from '../tools/skill-calls.ts'
import type { ToolCall } from '../turn.ts'
import { lookUp } from './look-up.ts'

const CHANGES = /^(?:update|edit|change|move|reschedule|patch|delete|remove|cancel)(?![a-z])/i
const LOOKAHEAD_DAYS = 366

interface EventBehind {
  title: string
  when: string
  /** Whoever is invited hears of the change. */
  guests: string[]
}

export function changesEvent(call: ToolCall): boolean {
  const skill = parseSkillCall(call)
  return skill !== null && (changedInGoogle(skill) ?? changedOnMac(skill)) !== null
}

/** By the arguments of the call: the write gate asks up to three times about one, and a look-up may take seconds. */
const foundBehind = new WeakMap<ToolCall['args'], EventBehind>()

/** The event that such a call changes; null when it can't be found. */
export async function eventBehind(call: ToolCall): Promise<EventBehind | null> {
  const event = foundBehind.get(call.args) ?? (await lookUpEvent(call))
  if (event) foundBehind.set(call.args, event)
  return event
}

async function lookUpEvent(call: ToolCall): Promise<EventBehind | null> {
  const skill = parseSkillCall(call)
  const found = skill && (await find(skill))
  if (!found) return null
  const { summary, title, start, start_date, attendees } = found
  const { dateTime, date } = record(start)
  const begins = text(start_date ?? dateTime ?? date)
  return {
    title: inOneLine(text(summary ?? title)),
    when: begins.includes('T') ? stampOf(Date.parse(begins)) : begins,
    guests: list(attendees)
      .map(record)
      .filter(({ self }) => self !== true)
      .map(({ email, display_name }) => text(email ?? display_name)),
  }
}

async function find(skill: SkillCall): Promise<Record<string, unknown> | null> {
  const params = changedInGoogle(skill)
  if (params) {
    const found = await lookUp('gws', 'run', {
      service: 'calendar',
      resource: 'events',
      method: 'get',
      params,
    })
    return text(found.id) === text(params.eventId) ? found : null
  }
  const uid = changedOnMac(skill)
  if (!uid) return null
  const { events } = await lookUp('apple-calendar', 'list_upcoming', { days: LOOKAHEAD_DAYS })
  const event = list(events)
    .map(record)
    .find((one) => text(one.uid) === uid)
  const { attendees } = await lookUp('apple-calendar', 'list_attendees', { event_uid: uid })
  return event && Array.isArray(attendees) ? { ...event, attendees } : null
}

/** Where Google has the event. */
function changedInGoogle(skill: SkillCall): Record<string, unknown> | null {
  const { service, resource, method, params } = skill.inner
  const isOfEvents = `${text(service)} ${text(resource)}`.toLowerCase() === 'calendar events'
  if (!isGoogleRun(skill) || !isOfEvents || !CHANGES.test(text(method))) return null
  const { calendarId = 'primary', eventId } = record(params)
  return { calendarId, eventId }
}

/** The id of the event in the Mac's own calendar. */
function changedOnMac({ skillId, tool, inner }: SkillCall): string | null {
  if (skillId.toLowerCase() !== 'apple-calendar' || !CHANGES.test(tool)) return null
  return text(inner.event_uid ?? inner.uid ?? inner.event_id ?? inner.id)
}
