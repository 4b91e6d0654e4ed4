import { expect, test } from 'vitest'
import { creatingRefusal, openingRefusal } from './folder-refusals.ts'

// The errors are made by hand, since real folders refuse nothing to an administrator, who may run the tests.
test.each([
  [
    'EACCES',
    /isn't allowed to open “private” — .*choose another folder/,
    /isn't allowed to make a folder here/,
  ],
  [
    'EPERM',
    /isn't allowed to open “private” — .*choose another folder/,
    /isn't allowed to make a folder here/,
  ],
  [
    'EIO',
    /“private” can't be opened — choose another folder/,
    /“private” can't be made here — choose another/,
  ],
])('the error %s becomes a sentence that says what to do', (code, opening, creating) => {
  const error = Object.assign(new Error(`${code}: scandir '/home/ben/private'`), { code })
  expect(openingRefusal(error, '/home/ben/private').message).toMatch(opening)
  expect(creatingRefusal(error, '/home/ben/private').message).toMatch(creating)
})
