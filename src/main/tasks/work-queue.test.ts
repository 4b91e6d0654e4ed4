/*
 * Checks the life of queued work: it is queued, taken, and then either finished with an outcome or
 * recovered after an interruption. Taking work marks it as running, so a test must finish or
 * recover it before it can be taken again. Waiting times are passed by moving a fake clock.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { finishWork, queueWork, recoverWork, takeWork, workQueued } from './work-queue.ts'
import { retryDelay } from './work-queue-rules.ts'

useFreshHome()
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 9, 1, 9) }))
afterEach(() => void vi.useRealTimers())

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const pass = (ms: number) => vi.setSystemTime(Date.now() + ms)
/**
 * This is more than a look at the queue, since the work it returns counts as taken afterwards.
 */
const takeKeys = (kind = 'meeting') => takeWork(kind).map(({ key }) => key)

test('work can be taken once its time has come, the oldest first and each only once', () => {
  const heard = vi.fn()
  workQueued.on(heard)
  queueWork('meeting', 'later', { notBefore: Date.now() + 3 * MINUTE })
  pass(1)
  queueWork('meeting', 'now', { payload: { id: 'a' } })
  queueWork('answer', 'now')
  queueWork('answer', 'other')
  // Four calls but three signals: the key "now" is already known, and keys are compared without
  // regard to the kind.
  expect(heard).toHaveBeenCalledTimes(3)

  expect(takeWork('meeting')).toMatchObject([{ key: 'now', payload: { id: 'a' } }])
  expect(takeKeys()).toEqual([])
  pass(3 * MINUTE)
  expect(takeKeys()).toEqual(['later'])
  expect(takeKeys('answer')).toEqual(['other'])
})

test('work that was done is not accepted again for a week', () => {
  queueWork('meeting', 'a')
  finishWork(takeWork('meeting'), 'done')
  queueWork('meeting', 'a')
  expect(takeKeys()).toEqual([])
  // Exactly seven days is no longer recent, so the key is free again.
  pass(7 * DAY)
  queueWork('meeting', 'a')
  expect(takeKeys()).toEqual(['a'])
})

test('work is tried again while it is not possible yet, but given up after five failures', () => {
  queueWork('meeting', 'a')
  // Eight rounds are more than the five failures allowed, so the work would be gone if "busy"
  // counted.
  for (let tries = 0; tries < 8; tries++) finishWork(takeWork('meeting'), 'busy')
  for (let tries = 0; tries < 5; tries++) {
    const batch = takeWork('meeting')
    expect(batch).toMatchObject([{ attempts: tries }])
    // Work queued during a try must not disturb its outcome. Its start lies so far ahead that it
    // never shows up in the results.
    queueWork('meeting', `posted meanwhile ${tries}`, { notBefore: Number.MAX_SAFE_INTEGER })
    finishWork(batch, { retryInMs: retryDelay(tries) })
    expect(takeKeys()).toEqual([])
    // The waits are 1, 5, 15, 60 and 60 minutes, as the last step repeats. After the fifth failure
    // the work is gone.
    pass(retryDelay(tries))
  }
  expect(takeKeys()).toEqual([])
  // The work was never done, so it is accepted again.
  queueWork('meeting', 'a')
  expect(takeKeys()).toEqual(['a'])
})

test('work that was interrupted by the end of the application counts as a failed try', () => {
  queueWork('meeting', 'a')
  for (let tries = 0; tries < 5; tries++) {
    // No time has to pass here, because interrupted work is put back without a waiting time.
    expect(takeWork('meeting')).toMatchObject([{ key: 'a', attempts: tries }])
    recoverWork()
  }
  expect(takeKeys()).toEqual([])
})

test('the file has the usual form, and invalid entries in it are ignored', () => {
  queueWork('meeting', 'a', { payload: { id: 'a' } })
  const path = dataPath('bot', 'inbox.json')
  const stored = JSON.parse(readFileSync(path, 'utf8'))
  const event = { kind: 'meeting', key: 'a', at: Date.now(), payload: { id: 'a' }, durable: true }
  const id = expect.stringMatching(/^[0-9a-f]{12}$/)
  expect(stored).toEqual({ v: 1, events: [{ id, ...event, status: 'pending', attempts: 0 }], done: [] })

  // Only the last of these has an id, a kind and a key, which is enough for it to be taken.
  const strange = [null, 7, { kind: 'meeting', key: 'b' }, { id: 'c', kind: 'meeting', key: 'c' }]
  writeFileSync(path, JSON.stringify({ events: [...strange, ...stored.events], done: [{ key: 'd' }, 'e'] }))
  expect(takeKeys()).toEqual(['c', 'a'])
})
