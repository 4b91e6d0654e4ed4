// Finds out what the row of a meeting says beside its title.

import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import { type InterfaceLanguage, type Texts, textIn } from '../../../src/shared/interface-language.ts'
import { isLiveStatus } from '../../../src/shared/meetings/meeting-status.ts'
import { NOTES_OFFERED_MS } from '../../../src/shared/meetings/usual-notes.ts'
import { pad2 } from '../../../src/shared/two-digits.ts'
import { THIS_MAC } from '../../ui/machine.ts'

const MINUTE_MS = 60_000

/** Returns how long a meeting took, such as "42 min" or "1h 05m"; empty if that isn't known. */
export function meetingDuration(
  startedAt: string,
  endedAt: string | undefined,
  language: InterfaceLanguage,
): string {
  const length = Date.parse(endedAt ?? '') - Date.parse(startedAt)
  if (!(length >= 0)) return ''
  const minutes = Math.round(length / MINUTE_MS)
  const minute = textIn(language, { en: 'min', zh: '分钟' })
  if (minutes < 1) return `<1 ${minute}`
  if (minutes < 60) return `${minutes} ${minute}`
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60]
  return textIn(language, { en: `${hours}h ${pad2(rest)}m`, zh: `${hours} 小时 ${rest} 分` })
}

/** Whether the notes could be sent to the people in the invite, and the user has neither done so nor declined. */
export function notSharedYet(meeting: MeetingListItem): boolean {
  if (!meeting.invited || meeting.notesShared || meeting.notesDismissed) return false
  if (isLiveStatus(meeting.status) || meeting.summaryState !== 'ready') return false
  return Date.now() - Date.parse(meeting.startedAt) < NOTES_OFFERED_MS
}

/** What the row of a meeting that isn't over says about it. */
export function liveWord(status: string, language: InterfaceLanguage): string {
  if (language === 'en') return status
  return status === 'starting' ? '正在开始' : '正在录音'
}

interface Badge {
  text: string
  title?: string
}

interface Badges {
  note: Badge
  phone: Badge
  silent: Badge
  summary: Partial<Record<MeetingListItem['summaryState'], Badge>>
}

const BADGES: Texts<Badges> = {
  en: {
    note: { text: 'voice note', title: 'A note you recorded for yourself' },
    phone: { text: 'from iPhone', title: `Recorded on your iPhone and sent to ${THIS_MAC.en}` },
    silent: { text: 'no transcript' },
    summary: {
      none: { text: 'no summary yet', title: 'Open the meeting to write it' },
      writing: { text: 'summarizing…', title: 'The summary will be here in a moment' },
      draft: { text: 'draft', title: 'A quick draft — the polished summary is on its way' },
    },
  },
  zh: {
    note: { text: '语音笔记', title: '你给自己录的笔记' },
    phone: { text: '来自 iPhone', title: `在你的 iPhone 上录下，传到了${THIS_MAC.zh}上` },
    silent: { text: '没有转写' },
    summary: {
      none: { text: '还没有纪要', title: '打开会议就会写' },
      writing: { text: '正在写纪要…', title: '纪要马上就好' },
      draft: { text: '草稿', title: '这是快速草稿——完整的纪要马上就好' },
    },
  },
}

/** Returns short remarks on how a meeting was recorded, and on what is still missing. */
export function badges(meeting: MeetingListItem, language: InterfaceLanguage): Badge[] {
  const { kind, mode } = meeting
  const found: Badge[] = []
  if (kind === 'note') found.push(BADGES[language].note)
  if (mode === 'ios') found.push(BADGES[language].phone)
  const summary = summaryBadge(meeting, language)
  return summary ? [...found, summary] : found
}

/** Returns the remark on the summary of a meeting; null if the summary is finished, or the meeting still running. */
export function summaryBadge(
  { status, hasTranscript, summaryState }: MeetingListItem,
  language: InterfaceLanguage,
): Badge | null {
  if (isLiveStatus(status)) return null
  const { silent, summary } = BADGES[language]
  return hasTranscript ? (summary[summaryState] ?? null) : silent
}
