// Titles that meetings get by themselves.

/** The title of a recording that was started without one. */
export const MANUAL_START_TITLE = 'Untitled meeting - started directly'

/** A meeting that was noticed in one of these applications is titled "<application> meeting". */
const BANNER_MEETING_APPS = ['Lark', 'Feishu', 'Zoom', 'Microsoft Teams', 'FaceTime', 'Google Meet']

const PLACEHOLDER_TITLES = new Set([
  '',
  MANUAL_START_TITLE,
  'Untitled meeting',
  'Untitled note',
  'Meeting',
  ...BANNER_MEETING_APPS.map((app) => `${app} meeting`),
])

/** Whether nobody chose this title, so that a better one may take its place. */
export function isAutoMeetingTitle(title: string): boolean {
  return PLACEHOLDER_TITLES.has(title.trim())
}
