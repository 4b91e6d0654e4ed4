import { list, onlyText, record } from '../../shared/untrusted.ts'

/** Returns why an entry of a Google calendar is not an event that the user attends, or null when it is one. */
export function googleEventSkipReason(raw: unknown): 'type' | 'declined' | 'zero-length' | null {
  const { eventType, attendees, start, end } = record(raw)
  // Google also lists working locations, absences and focus time as entries.
  if (eventType && typeof eventType === 'string' && eventType !== 'default') return 'type'
  const own = list(attendees)
    .map(record)
    .find(({ self }) => self === true)
  if (own?.responseStatus === 'declined') return 'declined'
  const [from, to] = [timeOf(start), timeOf(end)]
  // An entry without any length only marks a time, such as a deadline.
  if (from.includes('T') && Date.parse(to) <= Date.parse(from)) return 'zero-length'
  return null
}

function timeOf(moment: unknown): string {
  const { dateTime, date } = record(moment)
  return onlyText(dateTime) || onlyText(date) || ''
}
