// Finds out from an agent's message whether the usage limit of its account is reached, and when the agent can work again.

import { MONTH_NAME, monthNumber } from '../../../shared/dates/calendar-words.ts'

/** `resetsAt` is null if the message doesn't say when the limit ends. */
interface ReachedLimit {
  resetsAt: number | null
}

const LIMIT = new RegExp(
  [
    '(?:usage|rate|session)[ _-]?limit|limit (?:reached|exceeded)|too many requests|quota',
    "(?:hit|reached) your (?:[\\w'’-]{1,20} ){0,3}limit",
    // An account may also have money for more than its limit, or may have no use of its own.
    'out of (?:credits|(?:extra )?usage)|usage (?:credits|allocation)|include (?:extra )?usage',
  ].join('|'),
  'i',
)
const TIME_AFTER = [/\bresets?\s+(?:(?:at|in|on)\s+)?(.*)/i, /\btry again (?:at|in|after)\s+(.*)/i]
const DURATION = /^(\d{1,6})\s*(min|minute|hour|hr|h|m|day|d)s?\b/i
const MINUTE_MS = 60_000
const MINUTES_OF: Record<string, number> = { h: 60, d: 24 * 60, m: 1 }
const ISO = /^\d{4}-\d\d-\d\d/
/** Such as "Jan 4th, 2027 7:29 PM" and "Jan 4, 7pm". */
const DATE = new RegExp(
  `^(${MONTH_NAME})\\s+(\\d{1,2})(?:st|nd|rd|th)?(?:,?\\s+(\\d{4}))?(?:,?\\s+(?:at\\s+)?(\\d.*))?`,
  'i',
)
const DAY_MS = 24 * 60 * MINUTE_MS
const CLOCK = /^(\d{1,2})(?::(\d\d))?\s*([ap]m)?\b/i

/** Returns null if the message isn't about a limit. */
export function parseQuotaText(message: string, now = Date.now()): ReachedLimit | null {
  if (!LIMIT.test(message)) return null
  const [, rest = ''] = TIME_AFTER.map((pattern) => pattern.exec(message)).find(Boolean) ?? []
  // A full stop inside of a time, as in "14:00:00.000Z", doesn't end it.
  const time = rest.replace(/\.(?!\d).*/, '').trim()
  return { resetsAt: time ? momentIn(time, now) : null }
}

function momentIn(time: string, now: number): number | null {
  const [, count, unit] = DURATION.exec(time) ?? []
  if (count && unit) return now + Number(count) * MINUTES_OF[unit[0]!.toLowerCase()]! * MINUTE_MS
  const moment = Date.parse(time)
  if (ISO.test(time) && !Number.isNaN(moment)) return moment
  const [, month, day, year, clock = '0:00'] = DATE.exec(time) ?? []
  if (!month || !day) return nextTime(time, now)
  const midnight = new Date(Number(year ?? new Date(now).getFullYear()), monthNumber(month) - 1, Number(day))
  // In December, a date without a year may be in the next one.
  if (!year && midnight.getTime() < now - DAY_MS) midnight.setFullYear(midnight.getFullYear() + 1)
  return nextTime(clock, midnight.getTime() - 1)
}

/** The next moment at which the clock shows this time. */
function nextTime(time: string, now: number): number | null {
  const [, hours, minutes = '0', half] = CLOCK.exec(time) ?? []
  if (!hours) return null
  const isAfternoon = half?.toLowerCase() === 'pm'
  const hour = half ? (Number(hours) % 12) + (isAfternoon ? 12 : 0) : Number(hours)
  if (hour > 23 || Number(minutes) > 59) return null
  const moment = new Date(now)
  moment.setHours(hour, Number(minutes), 0, 0)
  if (moment.getTime() <= now) moment.setDate(moment.getDate() + 1)
  return moment.getTime()
}
