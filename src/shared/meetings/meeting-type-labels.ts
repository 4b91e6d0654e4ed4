import type { MeetingType } from '../contract/recording.ts'
import type { Texts } from '../interface-language.ts'

/** What the user reads for each type of meeting, in the order in which they can choose. */
export const MEETING_TYPE_LABELS: Record<MeetingType, Texts> = {
  general: { en: 'General', zh: '通用' },
  one_on_one: { en: '1:1', zh: '一对一' },
  interview: { en: 'Interview', zh: '面试' },
  sales: { en: 'Sales', zh: '销售' },
  standup: { en: 'Standup', zh: '站会' },
  memo: { en: 'Voice note', zh: '语音笔记' },
}

export const MEETING_TYPES = Object.keys(MEETING_TYPE_LABELS) as MeetingType[]
