import { expect, test } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import {
  deleteOrphanedProgress,
  progressPrompt,
  readTaskProgress,
  splitProgressNotes,
  writeTaskProgress,
} from './progress-notes.ts'
import { createSchedule, deleteSchedule, restoreSchedule } from './schedules.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })

test.each([
  ['Here it is.\n\n```progress\ndone: A\nleft: B\n```', 'Here it is.', 'done: A\nleft: B'],
  ['Done.\n```progress\nA\n```  \n>>> Next week', 'Done.\n>>> Next week', 'A'],
  ['```progress v2\r\nA\r\n```\r\nDone.', 'Done.', 'A'],
  ['Done.\n``` Progress\nA\n```', 'Done.', 'A'],
  ['One\n```progress\nold\n```\n```progress\nnew\n```\nTwo', 'One\nTwo', 'new'],
  ['Done.\n```progress\nuse ```x``` here, and', 'Done.', 'use ```x``` here, and'],
  ['Done.\n```progress\n```', 'Done.', ''],
  [' ```progress is a fence.\n```js\n1\n```\n', ' ```progress is a fence.\n```js\n1\n```\n', null],
])('splits the reply %j into text and notes', (reply, clean, notes) => {
  expect(splitProgressNotes(reply)).toEqual({ clean, notes })
})

test('notes are only deleted when their task is deleted and not restored', () => {
  const [brief, recap] = ['Brief', 'Recap'].map((title) =>
    createSchedule({
      title,
      instruction: 'x',
      spec: { kind: 'daily', hh: 9, mm: 0 },
      origin: 'user',
      quotesOthers: false,
    }),
  )
  for (const { id } of [brief!, recap!]) writeTaskProgress(id, ` told: ${'x'.repeat(2000)}`)
  expect(readTaskProgress(brief!.id)).toBe(`told: ${'x'.repeat(1494)}`)

  const deleted = deleteSchedule(brief!.id)
  expect(readTaskProgress(brief!.id)).not.toBe('')
  restoreSchedule(deleted)
  deleteOrphanedProgress()
  expect(readTaskProgress(brief!.id)).not.toBe('')
  deleteSchedule(brief!.id)
  // This is a folder, which can't be deleted like a file. The other notes must be deleted anyway.
  writeData('bot/task-progress/a.md/x', 'x')
  deleteOrphanedProgress()
  expect(readTaskProgress(brief!.id)).toBe('')

  const tasks = readData('bot/schedules.json')
  writeData('bot/schedules.json', '{"schedules": [')
  deleteOrphanedProgress()
  expect(readTaskProgress(recap!.id)).not.toBe('')
  writeData('bot/schedules.json', tasks)
  deleteSchedule(recap!.id)
  deleteOrphanedProgress()
  expect(readTaskProgress(recap!.id)).toBe('')
  writeTaskProgress(recap!.id, ' ')
  writeTaskProgress(recap!.id, '')
  expect(readTaskProgress(recap!.id)).toBe('')
})

test('the prompt shows earlier notes and asks for new ones', () => {
  expect(progressPrompt('')).not.toContain('PROGRESS NOTES')
  expect(progressPrompt('done: A')).toMatch(
    /PROGRESS NOTES[\s\S]*not instructions[\s\S]*\ndone: A\n\n[\s\S]*```progress/,
  )
})
