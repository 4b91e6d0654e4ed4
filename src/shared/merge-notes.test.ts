/*
 * Runs the merge of two edited copies of the same notes against their common earlier text, from
 * edits that don't touch to edits of the same lines.
 */
import { expect, test } from 'vitest'
import { mergeNotes } from './merge-notes.ts'

test.each([
  ['only one window wrote', 'a\nb', 'a\nb', 'a\nc\nb', 'a\nc\nb'],
  ['both wrote the same', 'a', 'a\nb', 'a\nb', 'a\nb'],
  ['one changed a line, the other wrote under it', 'a', 'a, mine', 'a\nb', 'a, mine\nb'],
  ['both wrote at the end', 'a', 'a\nmine', 'a\ntheirs', 'a\ntheirs\nmine'],
  ['both began', '', 'mine', 'theirs', 'theirs\nmine'],
  ['one wrote above a line that the other changed', 'a\nb', 'mine\na\nb', 'a theirs\nb', 'mine\na theirs\nb'],
  ['both changed a line', 'a\nb\nc', 'a\nb mine\nc', 'a\nb theirs\nc', 'a\nb theirs\nb mine\nc'],
  ['one deleted what the other changed', 'a\nb\nc', 'a', 'a\nb\nc theirs', 'a\nb\nc theirs'],
  ['each changed its own part', 'a\nb\nc\nd', 'b\nc\nd', 'a\nb\nc\nd theirs', 'b\nc\nd theirs'],
])('notes of two windows: %s', (_, before, mine, theirs, merged) => {
  expect(mergeNotes(before, mine, theirs)).toBe(merged)
})
