/*
 * Checks line by line merging through `mergeTexts`, from changes that don't touch each other to
 * edits of the same lines. The order of the arguments matters, since lines of `mine` come before
 * those of `theirs` where both stay.
 */
import { expect, test } from 'vitest'
import { mergeTexts } from './merge-texts.ts'

test.each([
  ['only one window wrote', 'a\nb', 'a\nb', 'a\nc\nb', 'a\nc\nb'],
  ['both wrote the same', 'a', 'a\nb', 'a\nb', 'a\nb'],
  ['one changed a line, the other wrote under it', 'a', 'a, mine', 'a\nb', 'a, mine\nb'],
  ['both wrote at the end', 'a', 'a\nmine', 'a\ntheirs', 'a\nmine\ntheirs'],
  ['both began', '', 'mine', 'theirs', 'mine\ntheirs'],
  ['one wrote above a line that the other changed', 'a\nb', 'mine\na\nb', 'a theirs\nb', 'mine\na theirs\nb'],
  ['both changed a line', 'a\nb\nc', 'a\nb mine\nc', 'a\nb theirs\nc', 'a\nb mine\nb theirs\nc'],
  ['one deleted what the other changed', 'a\nb\nc', 'a', 'a\nb\nc theirs', 'a\nb\nc theirs'],
  ['each changed its own part', 'a\nb\nc\nd', 'b\nc\nd', 'a\nb\nc\nd theirs', 'b\nc\nd theirs'],
  [
    'one wrote between two changes of the other',
    'a\nb\nc',
    'a\nb mine\nc',
    'a 2\nb\nc 2',
    'a 2\nb mine\nc 2',
  ],
  ['both added a line, and one more', 'a\n\nb', 'a\nnew\n\nb\nmine', 'a\nnew\n\nb', 'a\nnew\n\nb\nmine'],
  [
    'one moved a line that the other changed',
    'a\nb\nc\nd',
    'a\nb mine\nc\nd',
    'a\nc\nd\nb',
    'a\nb mine\nc\nd\nb',
  ],
])('two versions of a text are merged: %s', (_, before, mine, theirs, merged) => {
  expect(mergeTexts(before, mine, theirs)).toBe(merged)
})
