/*
 * Checks the recognition of documents on names alone, without files on a disk.
 */
import { expect, test } from 'vitest'
import { extOf, isDocFile, isTextDoc } from './documents.ts'

test('documents are recognised by what follows the last dot of their name', () => {
  expect(['Report.PDF', 'a.md', 'notes.v2.txt'].every(isDocFile)).toBe(true)
  // Only "gz" counts in "archive.tar.gz", and a separator after the last dot leaves no extension.
  expect(['archive.tar.gz', 'noext', 'folder.md/file', 'folder.md\\file', 'ends.'].some(isDocFile)).toBe(
    false,
  )
  expect([isTextDoc('a.md'), isTextDoc('a.pdf')]).toEqual([true, false])
  expect(extOf('/home/me.old/README')).toBe('')
})
