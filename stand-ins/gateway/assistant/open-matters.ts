// Tells the user what they still have to do: to-dos, reminders, and what was promised in meetings.

import { dueLabel } from '../../../src/shared/dates/due-dates.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { tasksFrom } from './meetings.ts'
import { momentWords, readMoment } from './moments.ts'
import { call, type Move, resultOf } from './move.ts'
import { tell } from './results.ts'
import type { Talk } from './talk.ts'

export function whatIsOpen(talk: Talk): Move {
  const { language } = talk
  const meetings = resultOf(talk, 'list_recent_meetings')
  if (meetings === undefined) return [...askForOpen(), ...call('list_recent_meetings', { limit: 1 })]
  const meeting = resultOf(talk, 'read_meeting')
  const [, latest] = /\(id: (.*)\)$/m.exec(meetings) ?? []
  if (latest && meeting === undefined) return call('read_meeting', { id: latest })

  const open = openMatters(talk)
  const { title, own, others } = tasksFrom(meeting ?? '')
  const ofMeeting = [...own, ...others].filter((line) => !open.includes(line))
  const parts = [
    open.length > 0 && `${textIn(language, { en: 'Still open:', zh: '还没完成的：' })}\n\n${open.join('\n')}`,
    ofMeeting.length > 0 &&
      `${textIn(language, { en: `Agreed in “${title}”:`, zh: `「${title}」里说好的：` })}\n\n${ofMeeting.join('\n')}`,
  ].filter(Boolean)
  if (parts.length > 0) return parts.join('\n\n')
  return textIn(language, {
    en: 'Nothing is open: no notes on your pad, no reminders, and no action items from your meetings.',
    zh: '没有要跟进的：便签、提醒和会议行动项都是空的。',
  })
}

export const askForOpen = () => [...call('list_todos'), ...call('list_scheduled_tasks')]

/** To-dos, reminders and promises, as lines of a list. */
export function openMatters(talk: Talk): string[] {
  const { context, language } = talk
  const notes = (resultOf(talk, 'list_todos') ?? '').matchAll(
    /^- (?!✓)(.*?)(?: \(for ([\d-]+)(?: ([\d:]+))?\))? \(id: .*\)$/gm,
  )
  const [, promises = ''] = /^Open commitments from .*\n((?:- .*\n?)*)/m.exec(context) ?? []
  return [
    ...[...notes].map(
      ([, text, day, time]) => `- ${text}${day ? ` (${dueLabel(day, time, language).text})` : ''}`,
    ),
    ...tasksIn(talk).flatMap(({ title, when, isReminder }) => (isReminder ? `- ${title} (${when})` : [])),
    ...promises.split('\n').filter(Boolean),
  ]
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
