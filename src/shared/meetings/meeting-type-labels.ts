import type { MeetingType } from '../contract/recording.ts'

/** What the user reads for each type of meeting, in the order in which they can choose. */
export const MEETING_TYPE_LABELS: Record<MeetingType, string> = {
  general: 'General',
  one_on_one: '1:1',
  interview: 'Interview',
  sales: 'Sales',
  standup: 'Standup',
  memo: 'Voice note',
}

export const MEETING_TYPES = Object.keys(MEETING_TYPE_LABELS) as MeetingType[]
