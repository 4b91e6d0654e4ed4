import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PermissionsStatus } from '../../src/shared/contract/system.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import type { Permissions } from './perm-summary.ts'

const core = installFakeCore({})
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

async function start(status: () => PermissionsStatus | Promise<PermissionsStatus>) {
  core.answers['permissions:status'] = status
  core.answers['permissions:auxStatus'] = () => OTHERS
  watch = watchPermissions({
    onChange: (perm) => drawn.push(perm),
    onStatus: (_, isFirst) => firsts.push(isFirst),
  })
  await vi.advanceTimersByTimeAsync(0)
}

test('draws only changes, tells every answer, and names the first complete one once', async () => {
  let status: PermissionsStatus = OTHERS
  await start(() => ({ ...status }))
  status = { ...OTHERS, mic: 'denied', screen: 'denied' }
  await vi.advanceTimersByTimeAsync(6000)
  expect(drawn).toEqual([OTHERS, status])
  expect(firsts).toEqual([false, true, false, false])
})

test('spares the helper program once the recording permissions are settled', async () => {
  await start(() => ({ ...OTHERS, mic: 'granted', audio: 'granted', screen: 'denied' }))
  await vi.advanceTimersByTimeAsync(10_000)
  // The shared screen is still missing, so every fifth time it is asked after all.
  expect(core.asked.map((channel) => channel.replace('permissions:', ''))).toEqual([
    'status',
    'auxStatus',
    'auxStatus',
    'auxStatus',
    'status',
    'auxStatus',
  ])
})

test('the answer to a request shows at once, a failed one changes nothing', async () => {
  await start(() => ({ ...OTHERS, mic: 'undetermined' }))
  core.answers['permissions:status'] = () => new Promise(() => {})
  await watch.request(async () => ({ mic: 'granted' }))
  expect(drawn.at(-1)).toEqual({ ...OTHERS, mic: 'granted' })
  await watch.request(() => Promise.reject(new Error('no helper')))
  expect(drawn).toHaveLength(2)
})

test('what changed while the user answered a request stays', async () => {
  await start(() => ({ ...OTHERS, mic: 'undetermined' }))
  const asking = Promise.withResolvers<Permissions>()
  const request = watch.request(() => asking.promise)
  core.answers['permissions:status'] = () => ({ ...OTHERS, mic: 'undetermined', accessibility: 'granted' })
  await vi.advanceTimersByTimeAsync(2000)
  core.answers['permissions:status'] = () => new Promise(() => {})
  asking.resolve({ mic: 'granted' })
  await request
  expect(drawn.at(-1)).toEqual({ ...OTHERS, mic: 'granted', accessibility: 'granted' })
})

test('a core that fails or stays silent still gets its rows', async () => {
  await start(() => {
    throw new Error('not ready')
  })
  expect(drawn).toEqual([{}])
  expect(firsts).toEqual([])
  watch.stop()

  drawn = []
  await start(() => new Promise(() => {}))
  await vi.advanceTimersByTimeAsync(5999)
  expect(drawn).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(drawn).toEqual([{}])
})
