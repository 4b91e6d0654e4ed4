import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { setDiskFull } from '../../../testing/full-disk.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import type { ToolCall } from '../turn.ts'
import { fingerprint } from './fingerprint.ts'
import {
  approvalsEnabled,
  closeProposals,
  extendApproved,
  fileProposals,
  markStarted,
  pendingProposals,
  proposalsById,
} from './proposals.ts'

useFreshHome()
const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
const NOW = Date.parse('2026-11-12T08:00:00Z')
beforeEach(() => vi.useFakeTimers({ now: NOW }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

const later = (ms: number) => vi.advanceTimersByTime(ms)
const todo = (text: string): ToolCall => ({ name: 'add_todo', args: { text } })
const file = (...texts: string[]) => fileProposals(texts.map(todo), 'check-in').map(({ args }) => args.text)
const stored = () => JSON.parse(readData('bot/approvals.json'))
const logged = () =>
  readData('eval/approvals.jsonl')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))

test('equal calls have the same fingerprint, which must never change, since it is stored', () => {
  const call = (args: object) => fingerprint({ name: 'call_skill', args: args as ToolCall['args'] })
  const known = call({ b: 2.5, a: [true, null, { b: ' Hello \n World' }], 10: 'É "x"', 2: 1 })
  expect(known).toBe('78e779767984d3c8')
  expect(call({ 2: 1, 10: 'é  "X"', a: [true, null, { b: 'hello world' }], b: 2.5 })).toBe(known)
  expect(call({ 2: 1, 10: 'é  "X"', a: [null, true, { b: 'hello world' }], b: 2.5 })).not.toBe(known)
  expect(fingerprint(todo('a'))).not.toBe(fingerprint({ ...todo('a'), name: 'complete_todo' }))
})

test('the user is offered at most two actions of a turn and four in all, and none twice', () => {
  expect(file()).toEqual([])
  expect(() => readData('bot/approvals.json')).toThrow()
  expect(file('a', 'A ', 'b', 'c')).toEqual(['a', 'b'])
  expect(file('a', 'c', 'd')).toEqual(['c', 'd'])
  expect(file('e')).toEqual([])
  expect(stored()).toMatchObject({
    v: 1,
    pending: [{ id: expect.stringMatching(/^[a-z]{8}$/), origin: 'check-in' }, {}, {}, {}],
  })
  expect(logged()[0]).toMatchObject({ kind: 'prepared', tools: ['add_todo', 'add_todo'], offered: 4 })

  later(72 * HOUR)
  expect(pendingProposals()).toEqual([])
  expect(file('a')).toEqual(['a'])
  expect(stored().pending).toHaveLength(1)
})

test('a reminder can be approved until a minute before it rings', () => {
  const reminder = (at: number) => ({
    name: 'schedule_task',
    args: { title: `${at}`, spec: { kind: 'once', at } },
  })
  const calls = [reminder(NOW + MINUTE), reminder(NOW + HOUR)]
  expect(fileProposals(calls, 'schedule').map(({ expiresAt }) => expiresAt)).toEqual([NOW + 59 * MINUTE])
  expect(fileProposals([reminder(NOW + 9 * DAY)], 'schedule')[0]!.expiresAt).toBe(NOW + 72 * HOUR)

  // Once it is approved, it no longer expires before it rings.
  extendApproved(pendingProposals().map(({ id }) => id))
  later(HOUR)
  expect(pendingProposals()).toHaveLength(2)
})

test('a declined action is not offered again for two weeks', () => {
  file('a', 'b')
  const [a, b] = pendingProposals()
  closeProposals([a!.id, 'unknownx'], 'declined')
  expect(proposalsById([b!.id, a!.id, 'unknownx'])).toEqual([b])
  expect(logged().at(-1)).toMatchObject({ kind: 'declined', ids: [a!.id, 'unknownx'] })
  later(14 * DAY - 1)
  expect(file('a', 'b')).toEqual(['b'])
  later(1)
  expect(file('a')).toEqual(['a'])
  expect(stored().declined).toEqual([])
})

test('an action that has failed can be tried again, and one that has begun stays until its end is known', () => {
  file('a', 'b')
  const [a, b] = pendingProposals().map(({ id }) => id) as [string, string]
  for (const tries of [1, 2]) {
    markStarted(a)
    expect(proposalsById([a])).toMatchObject([{ startedAt: Date.now() }])
    closeProposals([a], 'failed')
    expect(proposalsById([a])[0]).toMatchObject({ tries })
    expect(proposalsById([a])[0]).not.toHaveProperty('startedAt')
  }
  later(71 * HOUR)
  markStarted(b)
  later(2 * HOUR)
  expect(pendingProposals()).toMatchObject([{ id: b }])
  closeProposals([b], 'interrupted')
  expect(pendingProposals()).toEqual([])
})

test('on a full disk, declined actions are remembered and no action can begin', () => {
  file('a', 'b')
  const [a, b] = pendingProposals().map(({ id }) => id) as [string, string]
  setDiskFull(true)
  closeProposals([a], 'declined')
  expect(() => markStarted(b)).toThrow('the disk is full')
  expect(() => file('c')).toThrow('the disk is full')
  expect(pendingProposals()).toMatchObject([{ id: b }])
  expect(stored().declined).toEqual([])

  setDiskFull(false)
  later(MINUTE)
  expect(stored()).toMatchObject({ pending: [{ id: b }], declined: [{ at: NOW }] })
  expect(proposalsById([b])[0]).not.toHaveProperty('startedAt')
  expect(file('a')).toEqual([])
})

test('malformed entries of the file are ignored', () => {
  const row = { id: 'abcdefgh', name: 'add_todo', args: {}, expiresAt: NOW + 1 }
  const pending = [row, { ...row, id: 1 }, { ...row, args: [] }, { ...row, expiresAt: 'soon' }, null]
  writeData('bot/approvals.json', JSON.stringify({ v: 1, pending, declined: [{ fp: 'x' }, 3] }))
  // An earlier version has not stored whether the action may repeat what others have written.
  const kept = { ...row, quotesOthers: true, quotesMail: true }
  expect(pendingProposals()).toEqual([kept])
  closeProposals(['x'], 'done')
  expect(stored()).toEqual({ v: 1, pending: [kept], declined: [] })
})

test.each([
  [undefined, {}, true],
  [undefined, { enabled: false }, false],
  [undefined, { approvals: false }, false],
  [' 1 ', { enabled: false }, true],
  ['0', {}, false],
  ['yes', { approvals: false }, false],
])(
  'with OMBREL_APPROVALS=%s and the settings %j, actions may be prepared: %s',
  (forced, heartbeat, expected) => {
    vi.stubEnv('OMBREL_APPROVALS', forced)
    writeData('desktop-settings.json', JSON.stringify({ heartbeat }))
    expect(approvalsEnabled()).toBe(expected)
  },
)
