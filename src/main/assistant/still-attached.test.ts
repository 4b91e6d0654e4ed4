import { expect, test } from 'vitest'
import type { BotMessage } from '../../shared/contract/chat.ts'
import { hasNewerPictures, newestWith } from './still-attached.ts'

/** Each row as one word: who says it, and what is attached to it. What a task brings stands below its line. */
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
  ['come with the message', ['user+image', 'assistant', 'user+image+file'], [2], [2]],
  [
    'came with the last one that had any',
    ['user+image+file', 'assistant', 'user+image', ...exchanges(3)],
    [2],
    [0],
  ],
  [
    'came with several that were answered together',
    ['user+file', 'user+file', 'user', ...exchanges(1)],
    [],
    [0, 1],
  ],
  ['had a reminder after the answer', ['user+file', 'assistant', 'task', 'assistant', 'user'], [], [0]],
  ['got no answer, as the turn was cancelled', ['user+image+file', 'system', 'user'], [0], [0]],
  ['the model has refused', ['user+image', 'refusal', 'task', 'assistant', 'user'], [], []],
  ['it refused later', ['user+file', 'system', 'user', 'refusal', 'user+image'], [4], []],
  ['have left the view', ['user+image+file', ...exchanges(30)], [], []],
])('what the assistant sees of attachments that %s', (_, rows, images, files) => {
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
