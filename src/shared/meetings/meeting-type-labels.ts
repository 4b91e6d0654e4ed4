import type { MeetingType } from '../contract/recording.ts'

/** As the user is asked for them, in this order. */
export const MEETING_TYPE_LABELS: Record<MeetingType, string> = {
  general: 'General',
  one_on_one: '1:1',
  interview: 'Interview',
  sales: 'Sales',
  standup: 'Standup',
  memo: 'Voice note',
}

export const MEETING_TYPES = Object.keys(MEETING_TYPE_LABELS) as MeetingType[]
