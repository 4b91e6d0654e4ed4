import { readdirSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { changeLedger, readLedger } from './ledger.ts'
import type { FollowUpLoop } from './loop.ts'
import { digestLines } from './open-loops-digest.ts'

useFreshHome()
const DAY_MS = 24 * 60 * 60 * 1000
const NOW = Date.parse('2026-11-12T09:00:00Z')
beforeEach(() => void vi.useFakeTimers({ now: NOW, toFake: ['Date'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

const PATH = 'bot/follow-ups.json'
const loop = (id: string, more: Partial<FollowUpLoop> = {}) =>
  ({
    id,
    what: `Matter ${id}`,
    status: 'open',
    raises: [],
    evidence: [],
    updatedAt: NOW,
    ...more,
  }) as FollowUpLoop

test('a damaged loop is left out, and fields from later versions of Ombrel stay', () => {
  const { raises, ...damaged } = loop('b')
  writeData(PATH, {
    v: 1,
    loops: [loop('a'), damaged, null],
    mined: [],
    next: 1,
  })
  changeLedger(({ mined }) => {
    mined.m = NOW
  })
  expect(JSON.parse(readData(PATH))).toEqual({
    v: 1,
    loops: [loop('a')],
    mined: { m: NOW },
    drops: [],
    posts: { day: '', n: 0, lastAt: 0 },
    next: 1,
  })
})

test('invalid values in a loop are left out, so that the loops can still be planned', () => {
  const source = { key: 'day:2026-11-11', label: 'what you said', at: NOW }
  const dates = { due: 20261112, dueTime: '09:00', dueSource: 'stated' }
  const odd = { ...loop('a'), ...dates, who: 'Lena', raises: [null, { at: NOW }], evidence: [null, source] }
  writeData(PATH, { loops: [odd, { ...loop('b'), ...dates, due: '2026-11-12' }], drops: [null] })
  expect(readLedger()).toMatchObject({
    loops: [
      { ...loop('a'), evidence: [source] },
      { ...dates, due: '2026-11-12' },
    ],
    drops: [],
  })
  for (const field of ['due', 'dueTime', 'who']) expect(readLedger().loops[0]).not.toHaveProperty(field)
  expect(digestLines(readLedger().loops, { now: NOW, events: [], mode: 'live' })).toHaveLength(2)
})

test('an unreadable ledger is kept under another name before the first change is written', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  writeData(PATH, '{"loops": [{"what": "Call A')
  changeLedger(() => {})
  expect(readdirSync(dataPath('bot'))).toEqual(['follow-ups.json'])
  changeLedger(({ loops }) => void loops.push(loop('a')))
  expect(readdirSync(dataPath('bot'))).toEqual(['follow-ups.json', `follow-ups.json.bad-${NOW}`])
  expect(readLedger().loops).toEqual([loop('a')])
})

test('loops that were closed long ago are deleted, open ones never are', () => {
  const ago = (days: number, id = `${days}`) =>
    loop(id, { status: 'done', closedAt: NOW - days * DAY_MS, updatedAt: NOW })
  const open = (count: number) => Array.from({ length: count }, (_, at) => loop(`open ${at}`))
  const kept = () => readLedger().loops.flatMap(({ id, status }) => (status === 'open' ? [] : id))

  changeLedger((ledger) => {
    ledger.loops = [ago(90), ago(89), loop('old', { status: 'dropped', updatedAt: NOW - 91 * DAY_MS })]
    ledger.drops = [59, 60].map((days) => ({ at: NOW - days * DAY_MS, kind: 'mine', origin: 'inferred' }))
    for (let at = 0; at <= 500; at++) ledger.mined[`m${at}`] = at
  })
  expect(kept()).toEqual(['89'])
  expect(readLedger().drops).toHaveLength(1)
  expect(Object.keys(readLedger().mined)).toHaveLength(500)
  expect(readLedger().mined).not.toHaveProperty('m0')

  changeLedger(({ loops }) => void loops.splice(0, 9, ago(3), ago(5), ago(1), ...open(398)))
  expect(kept()).toEqual(['3', '1'])
  changeLedger(({ loops }) => void loops.push(loop('one more'), loop('two more'), loop('three more')))
  expect([kept(), readLedger().loops.length]).toEqual([[], 401])
})
