// Tells the user what they still have to do: to-dos, reminders, and what was promised in meetings.

import { dueLabel } from '../../../src/shared/dates/due-dates.ts'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { mentions } from '../../../src/shared/words/terms.ts'
import { tasksFrom, withRecentMeetings } from './meetings.ts'
import { momentWords, readMoment } from './moments.ts'
import { call, type Move, resultOf } from './move.ts'
import { tell } from './results.ts'
import type { Talk } from './talk.ts'

export function whatIsOpen(talk: Talk): Move {
  const { language } = talk
  if (resultOf(talk, 'list_todos') === undefined) return askForOpen()
  return withRecentMeetings(talk, (meetings) => {
    const open = openMatters(talk)
    const told = [...open]
    const parts = meetings.map((meeting, at) => {
      const { title, own, others } = tasksFrom(meeting)
      // What others have promised in earlier meetings would make the list too long.
      const agreed = notYetIn(told, at === 0 ? [...own, ...others] : own)
      told.push(...agreed)
      const heading = textIn(language, { en: `Agreed in “${title}”:`, zh: `「${title}」里说好的：` })
      return agreed.length > 0 && `${heading}\n\n${agreed.join('\n')}`
    })
    const stillOpen = textIn(language, { en: 'Still open:', zh: '还没完成的：' })
    const all = [open.length > 0 && `${stillOpen}\n\n${open.join('\n')}`, ...parts].filter(Boolean)
    if (all.length > 0) return all.join('\n\n')
    return textIn(language, {
      en: 'Nothing is open: no notes on your pad, no reminders, and no action items from your meetings.',
      zh: '没有要跟进的：便签、提醒和会议行动项都是空的。',
    })
  })
}

/** The lines that aren't about the same as one of the others: a promise is often also a to-do and a reminder. */
export const notYetIn = (others: string[], lines: string[]) =>
  lines.filter((line) => !others.some((other) => mentions(other)(line) || mentions(line)(other)))

export const askForOpen = () => [...call('list_todos'), ...call('list_scheduled_tasks')]

const withTime = (matter: string, when: string, language: InterfaceLanguage) =>
  textIn(language, { en: `- ${matter} (${when})`, zh: `- ${matter}（${when}）` })

/** To-dos, reminders and promises, as lines of a list. */
export function openMatters(talk: Talk): string[] {
  const { context, language } = talk
  const notes = (resultOf(talk, 'list_todos') ?? '').matchAll(
    /^- (?!✓)(.*?)(?: \(for ([\d-]+)(?: ([\d:]+))?\))? \(id: .*\)$/gm,
  )
  const [, promises = ''] = /^Open commitments from .*\n((?:- .*\n?)*)/m.exec(context) ?? []
  const todos = [...notes].map(([, text, day, time]) =>
    day ? withTime(text!, dueLabel(day, time, language).text, language) : `- ${text}`,
  )
  const reminders = tasksIn(talk).flatMap(({ title, when, isReminder }) =>
    isReminder ? withTime(title, when, language) : [],
  )
  const own = [...todos, ...notYetIn(todos, reminders)]
  // Each promise ends with the meeting and its day, which say nothing about the matter.
  const promised = promises
    .split('\n')
    .flatMap((line) => line.replace(/ \([^()]*\d{4}-\d\d-\d\d\)$/, '') || [])
  return [...own, ...notYetIn(own, promised)]
}

export function whatIsScheduled(talk: Talk): Move {
  if (resultOf(talk, 'list_scheduled_tasks') === undefined) return call('list_scheduled_tasks')
  const tasks = tasksIn(talk).map(
    ({ title, when }) => `- ${title}${textIn(talk.language, { en: ': ', zh: '：' })}${when}`,
  )
  if (tasks.length > 0) return tasks.join('\n')
  return textIn(talk.language, { en: 'You have no reminders yet.', zh: '还没有提醒。' })
}

/** Deletes all reminders. What comes again and again may be a routine, which the user has to name. */
export function deleteReminders(talk: Talk): Move {
  const deleted = talk.calls.filter(({ name }) => name === 'cancel_scheduled_task')
  if (deleted.length > 0) return deleted.map((one) => tell(one, talk.language)).join('\n\n')
  if (resultOf(talk, 'list_scheduled_tasks') === undefined) return call('list_scheduled_tasks')
  const tasks = tasksIn(talk)
  const reminders = tasks.filter(({ isReminder }) => isReminder)
  if (reminders.length > 0) return reminders.flatMap(({ id }) => call('cancel_scheduled_task', { task: id }))
  const kept = tasks.map(({ title }) => `- ${title}`).join('\n')
  return textIn(talk.language, {
    en: `You have no single reminders.${kept && ` These come again and again, so tell me which one to delete:\n\n${kept}`}`,
    zh: `没有单次的提醒。${kept && `这些会重复，要删哪一个请告诉我：\n\n${kept}`}`,
  })
}

function tasksIn(talk: Talk) {
  const listed = resultOf(talk, 'list_scheduled_tasks') ?? ''
  return [...listed.matchAll(/^- (.*) — (.*) — next (.*) \(id: (.*)\)$/gm)].map(
    ([, title, timing, next, id]) => ({
      id: id!,
      title: title!,
      when: momentWords(readMoment(next!), talk.language),
      isReminder: timing!.startsWith('once'),
    }),
  )
}
