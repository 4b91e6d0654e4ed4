// What the user reads about a meeting's notes that are sent by email: which parts go, when, to whom, and what failed.

import type { PendingNotes } from '../../../src/shared/contract/notes.ts'
import type { NotesSections, ShareRecord } from '../../../src/shared/contract/share.ts'
import { counted } from '../../../src/shared/counts.ts'
import { BETWEEN_NAMES, type InterfaceLanguage, type Texts } from '../../../src/shared/interface-language.ts'
import { firstNames } from '../people-names.ts'

/** The parts that can be sent, in the order in which they are offered. The transcript is never sent by email. */
export const SECTION_LABEL = {
  summary: { en: 'Summary', zh: '概述' },
  decisions: { en: 'Decisions', zh: '决定' },
  actions: { en: 'Action items', zh: '行动项' },
  followUps: { en: 'Follow-ups', zh: '后续跟进' },
  notes: { en: 'My notes', zh: '我的笔记' },
} satisfies Partial<Record<keyof NotesSections, Texts>>

export type SectionName = keyof typeof SECTION_LABEL
export const SECTIONS = Object.keys(SECTION_LABEL) as SectionName[]

const TEXTS = {
  en: {
    nothing: 'Nothing ticked — just your note',
    inMail: (parts: string) => `${parts} — all in the email`,
    sending: (people: number) => `Sending to ${counted(people, 'person', 'people')}`,
    inSeconds: (sending: string, seconds: number) => `${sending} in ${seconds} s`,
    sentTo: (names: string) => `Sent to ${names}`,
    oneMissed: (name: string) => `The email to ${name} didn't go`,
    someMissed: (names: string) => `The emails to ${names} didn't go`,
    reason: (reason: string) => ` (${reason})`,
    sendAgain: " — open the meeting's Share to send again.",
  },
  zh: {
    nothing: '什么都没勾选——只发你的留言',
    inMail: (parts: string) => `${parts}——都写在邮件里`,
    sending: (people: number) => `正在发给 ${people} 人`,
    inSeconds: (sending: string, seconds: number) => `${sending}，还有 ${seconds} 秒`,
    sentTo: (names: string) => `已发给 ${names}`,
    oneMissed: (name: string) => `给 ${name} 的邮件没有发出`,
    someMissed: (names: string) => `给 ${names} 的邮件没有发出`,
    reason: (reason: string) => `（${reason}）`,
    sendAgain: '——打开会议的「分享」重新发送。',
  },
}

/** Says which parts are sent: "Summary, action items — all in the email". */
export function whatGoes(sections: NotesSections, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  const labels = SECTIONS.filter((name) => sections[name]).map((name) => SECTION_LABEL[name][language])
  if (labels.length === 0) return texts.nothing
  const list = labels.join(BETWEEN_NAMES[language]).toLowerCase()
  return texts.inMail(`${list.charAt(0).toUpperCase()}${list.slice(1)}`)
}

/** Says to how many people the notes are on their way. */
export function sendingTo(people: number, language: InterfaceLanguage): string {
  return TEXTS[language].sending(people)
}

/** The countdown of a send: "Sending to 3 people in 4 s". */
export function pendingLine(
  { count, sendsAt, sending }: PendingNotes,
  now: number,
  language: InterfaceLanguage,
) {
  const texts = TEXTS[language]
  const seconds = Math.max(0, Math.ceil((sendsAt - now) / 1000))
  const canUndo = !sending && seconds > 0
  const to = sendingTo(count, language)
  return { text: canUndo ? texts.inSeconds(to, seconds) : `${to}…`, canUndo }
}

/** Says who got the notes, and whose emails could not be sent. */
export function sentLines(
  { people }: Pick<ShareRecord, 'people'>,
  known: { name: string; email?: string }[],
  language: InterfaceLanguage,
) {
  const texts = TEXTS[language]
  const emails = people.map(({ email }) => email)
  const namesOf = firstNames(emails, known, 3, language)
  const reached = people.filter(({ sentAt }) => sentAt)
  const missed = people.filter(({ sentAt }) => !sentAt)
  const reason = missed[0]?.sendError ? texts.reason(missed[0].sendError) : ''
  const failure = (missed.length === 1 ? texts.oneMissed : texts.someMissed)(namesOf(missed))
  return {
    sent: reached.length > 0 ? texts.sentTo(namesOf(reached)) : null,
    failed: missed.length > 0 ? failure + reason + texts.sendAgain : null,
  }
}
