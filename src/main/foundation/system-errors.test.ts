/*
 * Feeds made-up system errors to `reasonForUser` and checks the English sentence. The system call
 * first decides whether a failure counts as changing or reading, then the code and path pick the
 * wording; an error without a listed call keeps its message.
 */
import { expect, test } from 'vitest'
import { dataPath } from './data-folder.ts'
import { reasonForUser } from './system-errors.ts'

const failed = (code: string, syscall: string, path?: string) =>
  Object.assign(new Error(`${code}: in the system's words, ${syscall} '${path}'`), { code, syscall, path })
const picture = dataPath('data', 'images', 'a.png')

// ENOENT is answered before saving and reading part ways, so a failed copyfile also says that the
// file is gone. EROFS turns an open into a failed save. 'spawn claude' matches neither list, so
// its ENOENT stays untranslated.
test.each([
  [failed('EACCES', 'mkdir', picture), /^Couldn't save that — .* write to its data folder\. Check/],
  [
    failed('EPERM', 'rename', '/Volumes/Backup/a.md'),
    /^Couldn't save that — .* write to that folder\. Check/,
  ],
  [failed('EROFS', 'open', picture), /^Couldn't save that — .* write to its data folder/],
  [failed('ENOSPC', 'write'), /^Couldn't save that — the disk is full\. Free some space/],
  [failed('EACCES', 'rmdir', picture), /^Couldn't delete that — /],
  [failed('EIO', 'write'), /^Couldn't save that — Ombrel's data folder can't be written to\. Quit/],
  [failed('ENOENT', 'copyfile', picture), /^That file isn't there any more\.$/],
  [failed('EACCES', 'open', picture), /^Ombrel isn't allowed to open that file — /],
  [failed('EMFILE', 'open', picture), /^That file can't be opened — try again\.$/],
  [failed('ENOENT', 'spawn claude', 'claude'), /^ENOENT/],
  [new Error('Meeting not found'), /^Meeting not found$/],
  ['plain words', /^plain words$/],
])('users read a sentence instead of: %s', (error, sentence) => {
  const reason = reasonForUser(error, 'en')
  expect(reason).toMatch(sentence)
  // Pages don't show longer ones, since they take them for technical messages.
  expect(reason.length).toBeLessThanOrEqual(140)
})
