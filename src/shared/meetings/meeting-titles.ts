// The titles that meetings get automatically.

import { CALL_APPS } from './call-apps.ts'

/** The title of a recording that has none. */
export const UNTITLED_MEETING = 'Untitled meeting'

/** The title of calendar events that have none. */
export const UNTITLED_EVENT = '(No title)'

/** The title for the recording of a calendar event. */
export function recordingTitle(eventTitle: string): string {
  const title = eventTitle.trim()
  return title && title !== UNTITLED_EVENT ? title : 'Meeting'
}

/** The title of a recording that Ombrel offers when it notices a call in one of these applications. */
export const CALL_TITLE = new RegExp(
  `^(${CALL_APPS.flatMap(({ name, signs }) => (signs ? name : [])).join('|')}) meeting$`,
)

const PLACEHOLDER_TITLES = new Set([
  '',
  UNTITLED_MEETING,
  // Earlier versions used this title and the next.
  'Untitled meeting - started directly',
  'Untitled note',
  'Meeting',
  UNTITLED_EVENT,
])

/** Whether nobody has chosen this title, so that a better one may replace it. */
export function isAutoMeetingTitle(title: string): boolean {
  const trimmed = title.trim()
  return PLACEHOLDER_TITLES.has(trimmed) || CALL_TITLE.test(trimmed)
}
