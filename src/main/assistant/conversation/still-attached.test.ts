import { expect, test } from 'vitest'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { hasNewerPictures, newestWith } from './still-attached.ts'

/**
 * Makes rows from words such as "user+image": who says it, and what is attached. "task" is the line above a task's
 * result.
 */
function chat(...rows: string[]): BotMessage[] {
  return rows.map((row, ts) => {
    const [role, ...attached] = row.split('+')
    return {
      role: role === 'task' || role === 'refusal' ? 'system' : (role as BotMessage['role']),
      isRefusal: role === 'refusal',
      content: role === 'task' ? '⏰ Tea' : 'x',
      ts: ts * 9000 + 1000,
      ...(attached.includes('image') && { images: [`image ${ts}`] }),
      ...(attached.includes('file') && { files: [{ name: `${ts}`, path: `/${ts}`, size: 1 }] }),
    }
  })
}

const exchanges = (count: number) => Array.from({ length: count }, () => ['assistant', 'user']).flat()

test.each<[string, string[], images: number[], files: number[]]>([
  ['of the newest message', ['user+image', 'assistant', 'user+image+file'], [2], [2]],
  [
    'of the last message that had any',
    ['user+image+file', 'assistant', 'user+image', ...exchanges(3)],
    [2],
    [0],
  ],
  [
    'of several messages that were answered together',
    ['user+file', 'user+file', 'user', ...exchanges(1)],
    [],
    [0, 1],
  ],
  ['from before a reminder', ['user+file', 'assistant', 'task', 'assistant', 'user'], [], [0]],
  ['of a message whose turn was cancelled', ['user+image+file', 'system', 'user'], [0], [0]],
  ['that the model has refused', ['user+image', 'refusal', 'task', 'assistant', 'user'], [], []],
  ['from before a later refusal', ['user+file', 'system', 'user', 'refusal', 'user+image'], [4], []],
  ['that are too far back in the chat', ['user+image+file', ...exchanges(30)], [], []],
])('the model sees the right attachments: those %s', (_, rows, images, files) => {
  const all = chat(...rows)
  const placesOf = (kind: 'images' | 'files') => newestWith(kind, all).map((row) => all.indexOf(row))
  expect([placesOf('images'), placesOf('files')]).toEqual([images, files])
})

test.each([
  [['user+file', 'assistant', 'user+image'], true],
  [['user+file', 'assistant', 'user+image', 'assistant', 'user'], true],
  [['user+file', 'user+image'], false],
  [['user+image', 'assistant', 'user+file'], false],
])('"save it" means the pictures in %j: %s', (rows, expected) => {
  expect(hasNewerPictures(chat(...rows))).toBe(expected)
})
