import { list, onlyText, record } from '../../shared/untrusted.ts'

/** Why an entry of a Google calendar is no event that the user attends; null when it is one. */
export function googleEventSkipReason(raw: unknown): 'type' | 'declined' | 'zero-length' | null {
  const { eventType, attendees, start, end } = record(raw)
  // Working places, absences and focus time are entries too.
  if (eventType && typeof eventType === 'string' && eventType !== 'default') return 'type'
  const own = list(attendees)
    .map(record)
    .find(({ self }) => self === true)
  if (own?.responseStatus === 'declined') return 'declined'
  const [from, to] = [timeOf(start), timeOf(end)]
  // A cut-off or another marker on the clock.
  if (from.includes('T') && Date.parse(to) <= Date.parse(from)) return 'zero-length'
  return null
}

function timeOf(moment: unknown): string {
  const { dateTime, date } = record(moment)
  return onlyText(dateTime) || onlyText(date) || ''
}
