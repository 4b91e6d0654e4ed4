/*
 * Tests the store of commitments against a fake core: marking as done, undoing, refusals, late
 * answers and age labels. Each test starts with a fresh module and a loaded list of 'a' and 'b'.
 * The fake core computes its list from the done set, so what a test marks or restores shows in the
 * next load.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { OpenAction } from '../../src/shared/contract/meetings.ts'
import { installFakeCore } from '../testing/fake-core.ts'

const item = (key: string) => ({ meetingId: 'm1', meetingTitle: 'Weekly', text: `Do ${key}`, key })

let core: ReturnType<typeof installFakeCore>
let home: typeof import('./commitments.ts')
/** The commitments that are marked as done in the core. */
let done: Set<string>

beforeEach(async () => {
  // The store lives in the module, so without this the list of one test would leak into the next.
  // The fake core must be installed before the import.
  vi.resetModules()
  done = new Set()
  core = installFakeCore({
    'meetings:openActions': () => ['a', 'b'].filter((key) => !done.has(key)).map(item),
    'meetings:setActionChecked': ({ key, checked }) => void (checked ? done.add(key) : done.delete(key)),
  })
  home = await import('./commitments.ts')
  home.followCommitments()
  await shows('a', 'b')
})

const keys = () => home.useCommitments.getState().items?.map(({ key }) => key)
/**
 * Waits, because loads end some time after the call that caused them.
 */
const shows = (...expected: string[]) => vi.waitFor(() => expect(keys()).toEqual(expected))
const markFirstDone = () => home.markDone(home.useCommitments.getState().items![0]!)

test('marking a commitment as done can be undone, also after the core has refused the first undo', async () => {
  await markFirstDone()
  expect(keys()).toEqual(['b'])
  expect(core.toasts[0]).toMatchObject({ text: 'Marked done', action: { label: 'Undo' } })

  // Without a handler the fake core refuses the call, so the first undo fails. The commitment must
  // stay away and the error must offer the undo again.
  const check = core.answers['meetings:setActionChecked']
  delete core.answers['meetings:setActionChecked']
  core.toasts[0]!.action!.run()
  await vi.waitFor(() => expect(core.toasts[1]).toMatchObject({ tone: 'error', action: { label: 'Undo' } }))
  expect(keys()).toEqual(['b'])

  core.answers['meetings:setActionChecked'] = check
  core.toasts[1]!.action!.run()
  await shows('a', 'b')
})

test('when the core refuses to mark a commitment as done, it comes back with a message', async () => {
  core.answers['meetings:setActionChecked'] = () => {
    throw new Error('ENOSPC')
  }
  await markFirstDone()
  await shows('a', 'b')
  expect(core.said).toEqual(["Couldn't mark it done — try again."])
})

test('a list that was requested earlier does not bring back a commitment that is done', async () => {
  // The push starts a load that hangs on this promise, from a time when 'a' was still open. The
  // handler is then replaced, so later loads get the new list. When the old answer finally arrives
  // with 'a' in it, it must not win.
  const late = Promise.withResolvers<OpenAction[]>()
  core.answers['meetings:openActions'] = () => late.promise
  core.push('todos:changed')
  core.answers['meetings:openActions'] = () => [item('b')]
  await markFirstDone()
  late.resolve([item('a'), item('b')])
  await late.promise
  await shows('b')
})

test.each([
  ['2026-09-29T11:00:00Z', 'today', '今天', true],
  ['2026-09-29T00:00:00Z', 'today', '今天', true],
  ['2026-09-28T23:30:00Z', '1 day ago', '1 天前', true],
  ['2026-09-22T00:00:00Z', '7 days ago', '7 天前', true],
  ['2026-09-21T23:30:00Z', '8 days ago', '8 天前', false],
  ['long ago', 'today', '今天', true],
])('a commitment of %s is called "%s" or "%s", and is shown for a week', (startedAt, en, zh, isFresh) => {
  // The clock is faked only here, after beforeEach has loaded the list. The limit lies between 7
  // and 8 calendar days.
  vi.useFakeTimers({ now: new Date('2026-09-29T10:00:00Z') })
  expect([home.ageLabel(startedAt, 'en'), home.ageLabel(startedAt, 'zh')]).toEqual([en, zh])
  expect(home.isFresh({ ...item('a'), startedAt })).toBe(isFresh)
  vi.useRealTimers()
})
