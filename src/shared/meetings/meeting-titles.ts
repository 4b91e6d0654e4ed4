// Titles that meetings get by themselves.

/** The title of a recording that was started without one. */
export const MANUAL_START_TITLE = 'Untitled meeting'

/** What stands in the place of a title that an event of the calendar lacks. */
export const UNTITLED_EVENT = '(No title)'

/** What a recording of an event is called. */
export function recordingTitle(eventTitle: string): string {
  const title = eventTitle.trim()
  return title && title !== UNTITLED_EVENT ? title : 'Meeting'
}

/** A meeting that was noticed in one of these applications is titled "<application> meeting". */
const BANNER_MEETING_APPS = ['Lark', 'Feishu', 'Zoom', 'Microsoft Teams', 'FaceTime', 'Google Meet']

const PLACEHOLDER_TITLES = new Set([
  '',
  MANUAL_START_TITLE,
  // Of earlier versions.
  'Untitled meeting - started directly',
  'Untitled note',
  'Meeting',
  UNTITLED_EVENT,
  ...BANNER_MEETING_APPS.map((app) => `${app} meeting`),
])

/** Whether nobody chose this title, so that a better one may take its place. */
export function isAutoMeetingTitle(title: string): boolean {
  return PLACEHOLDER_TITLES.has(title.trim())
}
