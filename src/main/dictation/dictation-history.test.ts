import { expect, test } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import {
  appendHistoryEntry,
  listHistory,
  removeHistoryEntry,
  restoreHistoryEntry,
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
  expect(listHistory().map(({ id }) => id)).toEqual([
    'latest',
    ...Array.from({ length: 1999 }, (_, at) => `old ${1998 - at}`),
  ])
  const { id } = appendHistoryEntry({ mode: 'ask', raw: 'Who?', result: 'Lena', status: 'ok' })
  const ids = listHistory().map((one) => one.id)
  expect([ids.length, ids[0], ids[1], ids.at(-1)]).toEqual([2000, id, 'latest', 'old 1'])

  const removed = listHistory()[1]!
  removeHistoryEntry('latest')
  restoreHistoryEntry(removed)
  restoreHistoryEntry(removed)
  restoreHistoryEntry({ ...removed, id: 'x', mode: 'sing' })
  expect(listHistory().map((one) => one.id)).toEqual(ids)
  removeHistoryEntry('latest')
  const stored = readData(FILE)
  removeHistoryEntry('latest')
  expect(updateHistoryEntry('latest', { result: 'Nobody' })).toBeNull()
  expect(readData(FILE)).toBe(stored)
  expect(page.received).toEqual(Array(4).fill(['history:changed']))
})
