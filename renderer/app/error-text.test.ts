/*
 * Checks both steps from a raw error to a text for the user: `ipcReason` strips the bridge's
 * words, then `friendlyError` chooses between that reason and the fallback.
 */
import { expect, test } from 'vitest'
import { friendlyError, ipcReason } from './error-text.ts'

const wrapped = (message: string) => new Error(`Error invoking remote method 'meetings:delete': ${message}`)

// Only a plain `Error: ` is cut off, so `TypeError: ` stays. An object that is no `Error` gives an
// empty reason, even if it has a message.
test.each([
  [
    wrapped('Error: A meeting is being recorded — end it first, then restart. '),
    'A meeting is being recorded — end it first, then restart.',
  ],
  [wrapped('TypeError: x is undefined'), 'TypeError: x is undefined'],
  ['plain text', 'plain text'],
  [{ message: 'no error' }, ''],
])('the reason of a failed request is the message without what the bridge adds: %s', (error, reason) => {
  expect(ipcReason(error)).toBe(reason)
})

// Quoted names are taken out before anything is checked: 140 characters pass and 141 don't, yet a
// quoted name of 145 passes, and its `EMEA` isn't taken for an error code. `at file.ts:12` counts
// as technical, but `at read (file.ts:12)` doesn't, because a space interrupts the pattern.
test.each([
  [wrapped('Error: The page is gone.'), 'The page is gone.'],
  [wrapped('Error: ENOENT: no such file'), 'Sorry.'],
  [new Error('Cannot read /Users/ada/notes.md'), 'Sorry.'],
  [new Error('failed at read (file.ts:12)'), 'failed at read (file.ts:12)'],
  [new Error('failed at file.ts:12'), 'Sorry.'],
  [new Error('x'.repeat(140)), 'x'.repeat(140)],
  [new Error(`“EMEA ${'x'.repeat(140)}” is a folder.`), `“EMEA ${'x'.repeat(140)}” is a folder.`],
  [new Error(`「EMEA ${'x'.repeat(140)}」是文件夹。`), `「EMEA ${'x'.repeat(140)}」是文件夹。`],
  [new Error('x'.repeat(141)), 'Sorry.'],
  [new Error('不支持「.xyz」文件——可以添加 PDF, EPUB…'), '不支持「.xyz」文件——可以添加 PDF, EPUB…'],
  [undefined, 'Sorry.'],
])(
  'the user reads the message of an error only if it is a short sentence without technical details: %s',
  (error, text) => {
    expect(friendlyError(error, 'Sorry.')).toBe(text)
  },
)
