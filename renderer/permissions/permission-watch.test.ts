/*
 * Runs the permission watcher on a fake clock against a fake core, and records what it reports.
 * `start` sets the answers of the core and begins a watch; the tests then move the clock, change
 * the answers and compare `drawn` and `firsts`. The fake core is shared by all tests, so its
 * record of calls is emptied before each.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PermissionsStatus } from '../../src/shared/contract/permissions.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import type { Permissions } from './permission-summary.ts'

const core = installFakeCore({})
/**
 * Imported only after the fake core is installed; a static import would be evaluated before it.
 */
const { watchPermissions } = await import('./permission-watch.ts')

const OTHERS = { accessibility: 'denied', inputMonitoring: 'denied', automation: 'denied' } as const
let watch: ReturnType<typeof watchPermissions>
let drawn: Permissions[]
let firsts: boolean[]

beforeEach(() => {
  vi.useFakeTimers()
  core.asked.length = 0
  drawn = []
  firsts = []
})
afterEach(() => {
  watch.stop()
  vi.useRealTimers()
})

/**
 * Advancing by 0 ms lets the first check finish without reaching the next one at 2000 ms.
 */
async function start(status: () => PermissionsStatus | Promise<PermissionsStatus>) {
  core.answers['permissions:status'] = status
  core.answers['permissions:auxStatus'] = () => OTHERS
  watch = watchPermissions({
    onChange: (perm) => drawn.push(perm),
    onStatus: (_, isFirst) => firsts.push(isFirst),
  })
  await vi.advanceTimersByTimeAsync(0)
}

test('reports changes, every answer, and once that the recording permissions are known', async () => {
  let status: PermissionsStatus = OTHERS
  await start(() => ({ ...status }))
  status = { ...OTHERS, mic: 'denied', screen: 'denied' }
  // Checks at 2, 4 and 6 seconds follow the one at the start, which makes four answers. The first
  // has no `mic`, so only the second counts as the first known status; the last two are equal to
  // it and draw nothing.
  await vi.advanceTimersByTimeAsync(6000)
  expect(drawn).toEqual([OTHERS, status])
  expect(firsts).toEqual([false, true, false, false])
})

test('starts the helper program less often once the microphone and the sound of calls are allowed', async () => {
  await start(() => ({ ...OTHERS, mic: 'granted', audio: 'granted', screen: 'denied' }))
  // Six checks: the first knows nothing yet and asks for everything, and so does the fifth, as 5 %
  // 5 is 0.
  await vi.advanceTimersByTimeAsync(10_000)
  // The screen permission is still missing, so every fifth check asks for all permissions.
  expect(core.asked.map((channel) => channel.replace('permissions:', ''))).toEqual([
    'status',
    'auxStatus',
    'auxStatus',
    'auxStatus',
    'status',
    'auxStatus',
  ])
})

test('the answer to a request shows at once, and a failed request changes nothing', async () => {
  await start(() => ({ ...OTHERS, mic: 'undetermined' }))
  // From here on the status never arrives, so what is drawn can only come from the request itself.
  core.answers['permissions:status'] = () => new Promise(() => {})
  await watch.request(async () => ({ mic: 'granted' }))
  expect(drawn.at(-1)).toEqual({ ...OTHERS, mic: 'granted' })
  await watch.request(() => Promise.reject(new Error('no helper')))
  expect(drawn).toHaveLength(2)
})

test('a permission that changes while the user answers a request is not lost', async () => {
  await start(() => ({ ...OTHERS, mic: 'undetermined' }))
  const asking = Promise.withResolvers<Permissions>()
  const request = watch.request(() => asking.promise)
  core.answers['permissions:status'] = () => ({ ...OTHERS, mic: 'undetermined', accessibility: 'granted' })
  // This check brings the accessibility permission while the request is still open. Merging the
  // answer into the state from before the request would lose it.
  await vi.advanceTimersByTimeAsync(2000)
  core.answers['permissions:status'] = () => new Promise(() => {})
  asking.resolve({ mic: 'granted' })
  await request
  expect(drawn.at(-1)).toEqual({ ...OTHERS, mic: 'granted', accessibility: 'granted' })
})

test('when the core fails or does not answer, the list is shown without any permissions', async () => {
  await start(() => {
    throw new Error('not ready')
  })
  expect(drawn).toEqual([{}])
  expect(firsts).toEqual([])
  // `afterEach` stops only the watch that was started last.
  watch.stop()

  drawn = []
  await start(() => new Promise(() => {}))
  // The unanswered first check also blocks the later ones, so only the timer at 6000 ms can draw.
  await vi.advanceTimersByTimeAsync(5999)
  expect(drawn).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(drawn).toEqual([{}])
})
