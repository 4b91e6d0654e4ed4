// Writes the minutes of a meeting, the Markdown document that users copy or save: title, participants, summary and action items.

import type { MeetingHead } from '../../../src/shared/contract/meetings.ts'
import { clockTime, shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { BETWEEN_NAMES, type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { everybodyIn } from '../../../src/shared/meetings/everybody.ts'
import { notesWithoutImages } from '../../../src/shared/meetings/note-images.ts'
import { textToCopy } from '../../../src/shared/meetings/own-notes.ts'
import { keyPointsFirst } from '../../../src/shared/meetings/summary-anchors.ts'
import { withoutRevisions } from '../../../src/shared/meetings/summary-revisions.ts'
import { localDateStamp } from '../../../src/shared/text.ts'
import { languageOfText } from '../../../src/shared/words/language-of-text.ts'
import { type ActionCandidate, actionItemsMarkdown } from './actions/action-candidates.ts'

/** Returns the day and time of a meeting, such as "Sep 29, 9:05 a.m. — 9:40 a.m.". */
export function meetingTime({ startedAt, endedAt }: MeetingHead, language: InterfaceLanguage): string {
  const separator = textIn(language, { en: ', ', zh: ' ' })
  const times = [startedAt, endedAt].map((time) => clockTime(time, language)).filter(Boolean)
  return [shortDateIn(language, startedAt), times.join(' — ')].filter(Boolean).join(separator)
}

/** Minutes go to other people, so they are in the language of the meeting, and not in that of the interface. */
const TEXTS = {
  en: {
    participants: 'Participants: ',
    summary: 'Summary',
    actions: 'Action items',
    notes: 'My notes',
    takeaways: 'Key takeaways',
  },
  zh: {
    participants: '参会者：',
    summary: '纪要',
    actions: '行动项',
    notes: '我的笔记',
    takeaways: '值得记住的',
  },
}

export function minutesMarkdown(
  meeting: MeetingHead,
  candidates: ActionCandidate[],
  checked: Set<string>,
  notes: string,
  userName = '',
): string {
  const { title, remember } = meeting
  const people = everybodyIn(meeting.participants, userName)
  const language = languageOfText(`${title} ${meeting.summary ?? ''}`)
  const texts = TEXTS[language]
  const lines = [`# ${title}`, '', meetingTime(meeting, language)]
  if (people.length > 0) lines.push(texts.participants + people.join(BETWEEN_NAMES[language]))
  const add = (heading: string, text: string) => text && lines.push('', `## ${heading}`, '', text)

  add(texts.summary, keyPointsFirst(textToCopy(meeting.summary?.trim() ?? '')))
  add(texts.actions, actionItemsMarkdown(candidates, checked))
  add(texts.notes, notesWithoutImages(withoutRevisions(notes).trim()))
  add(texts.takeaways, remember.map((takeaway) => `- ${textToCopy(takeaway)}`).join('\n'))
  return `${lines.join('\n')}\n`
}

/** Returns the name without an extension. */
export function minutesFilename({ startedAt, title }: MeetingHead): string {
  const start = new Date(startedAt)
  return Number.isNaN(start.getTime()) ? title : `${localDateStamp(start)} ${title}`
}
