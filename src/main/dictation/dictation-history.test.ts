/*
 * Runs the dictation history against a fresh home folder and a simulated desktop, and looks at the
 * stored file, the messages to an open page and the journal page of the day. The first test covers
 * the limit, the order and the calls that must change nothing. The second follows one entry
 * through removal, restoring and final deletion, where the order of calls decides what is
 * expected.
 */
import { expect, test, vi } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { journalPage } from '../knowledge/journal.ts'
import {
  appendHistoryEntry,
  dictationDeleted,
  listHistory,
  removeHistoryEntry,
  restoreHistoryEntry,
  tellDeleted,
  updateHistoryEntry,
} from './dictation-history.ts'

useFreshHome()

const FILE = 'data/dictation-history.json'
const entry = (id: string, ts: number) => ({ id, ts, mode: 'fix', raw: id, result: id, status: 'ok' })

test('the history contains the latest 2000 entries, ignores invalid ones, and can restore a removed one', () => {
  const desk = createDesk()
  useDesktop(desk)
  const page = desk.seat.openPage(desk.windows.create({ route: '', width: 1, height: 1 }))
  writeData(FILE, [
    ...Array.from({ length: 1999 }, (_, at) => entry(`old ${at}`, at)),
    entry('latest', 5000),
    { ...entry('unknown mode', 1), mode: 'sing' },
    { ...entry('wordless', 1), raw: undefined },
    'nonsense',
  ])
  // The 1999 old entries and "latest" fill the limit of 2000 exactly; the three invalid ones take
  // no place.
  expect(listHistory().map(({ id }) => id)).toEqual([
    'latest',
    ...Array.from({ length: 1999 }, (_, at) => `old ${1998 - at}`),
  ])
  const { id } = appendHistoryEntry({ mode: 'ask', raw: 'Who?', result: 'Lena', status: 'ok' })
  const ids = listHistory().map((one) => one.id)
  // The new entry would be number 2001, so "old 0" drops off the end and "old 1" becomes the last.
  expect([ids.length, ids[0], ids[1], ids.at(-1)]).toEqual([2000, id, 'latest', 'old 1'])

  const removed = listHistory()[1]!
  removeHistoryEntry('latest')
  restoreHistoryEntry(removed)
  // The id is already back, so this does nothing; the next call fails on its unknown mode.
  restoreHistoryEntry(removed)
  restoreHistoryEntry({ ...removed, id: 'x', mode: 'sing' })
  expect(listHistory().map((one) => one.id)).toEqual(ids)
  removeHistoryEntry('latest')
  const stored = readData(FILE)
  // Removing or updating a missing id returns before anything is written.
  removeHistoryEntry('latest')
  expect(updateHistoryEntry('latest', { result: 'Nobody' })).toBeNull()
  expect(readData(FILE)).toBe(stored)
  // One message each for the append, the removal, the restoring and the second removal.
  expect(page.received).toEqual(Array(4).fill(['history:changed']))
})

test('a removed dictation leaves the page of its day, where what the user has written stays, until that is undone', () => {
  useDesktop(createDesk())
  const deleted = vi.fn()
  const forget = dictationDeleted.on(deleted)
  const entry = appendHistoryEntry({ mode: 'fix', raw: 'call ann', result: 'Call Ann.\nSoon.', status: 'ok' })
  const page = `wiki/default/${journalPage(entry.ts).relPath}`
  writeData(page, `${readData(page)}  At noon!\n- Mine\n`)
  removeHistoryEntry(entry.id)
  // The time and dash remain, since the user's own line hangs below them.
  expect(readData(page)).toMatch(/\n\n- \*\*\d\d:\d\d\*\* —\n {2}At noon!\n- Mine\n$/)
  restoreHistoryEntry(entry)
  expect(readData(page)).toMatch(/- Mine\n- .* — Call Ann.\n {2}Soon.\n$/)
  // The entry is in the history again, so nobody is told of a deletion.
  tellDeleted(entry)
  expect(deleted).not.toHaveBeenCalled()

  removeHistoryEntry(entry.id)
  expect(readData(page)).toMatch(/- Mine\n$/)
  tellDeleted(entry)
  expect(deleted.mock.calls).toEqual([[entry]])
  forget()
})
