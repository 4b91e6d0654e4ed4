import { dueLabel } from '../../../src/shared/due-dates.ts'
import { momentWords, readMoment } from './moments.ts'
import { call, type Move, resultOf } from './move.ts'
import type { Talk } from './talk.ts'

// What waits for the user: notes on the pad, reminders, and what was promised in meetings.

export function whatIsOpen(talk: Talk): Move {
  if (resultOf(talk, 'list_todos') === undefined) return askForOpen()
  const open = openMatters(talk)
  if (talk.chinese)
    return open.length > 0
      ? `还没完成的：\n\n${open.join('\n')}`
      : '没有要跟进的：便签、提醒和会议行动项都是空的。'
  if (open.length > 0) return `Still open:\n\n${open.join('\n')}`
  return 'Nothing is open: no notes on your pad, no reminders, and no action items from your meetings.'
}

export const askForOpen = () => [...call('list_todos'), ...call('list_scheduled_tasks')]

/** As a list. */
export function openMatters(talk: Talk): string[] {
  const { context, chinese } = talk
  const notes = (resultOf(talk, 'list_todos') ?? '').matchAll(
    /^- (?!✓)(.*?)(?: \(for ([\d-]+)(?: ([\d:]+))?\))? \(id: .*\)$/gm,
  )
  const [, promises = ''] = /^Open commitments from .*\n((?:- .*\n?)*)/m.exec(context) ?? []
  return [
    ...[...notes].map(
      ([, text, day, time]) => `- ${text}${day ? ` (${dueLabel(day, time, chinese).text})` : ''}`,
    ),
    ...tasksIn(talk).flatMap(({ title, when, isReminder }) => (isReminder ? `- ${title} (${when})` : [])),
    ...promises.split('\n').filter(Boolean),
  ]
}

export function whatIsScheduled(talk: Talk): Move {
  if (resultOf(talk, 'list_scheduled_tasks') === undefined) return call('list_scheduled_tasks')
  const tasks = tasksIn(talk).map(({ title, when }) => `- ${title}: ${when}`)
  if (tasks.length > 0) return tasks.join('\n')
  return talk.chinese ? '还没有提醒。' : 'You have no reminders yet.'
}

function tasksIn(talk: Talk) {
  const listed = resultOf(talk, 'list_scheduled_tasks') ?? ''
  return [...listed.matchAll(/^- (.*) — (.*) — next (.*) \(id: .*\)$/gm)].map(([, title, timing, next]) => ({
    title: title!,
    when: momentWords(readMoment(next!), talk.chinese),
    isReminder: timing!.startsWith('once'),
  }))
}
