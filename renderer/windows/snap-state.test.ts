/*
 * Runs the screenshot state against a fake core, which answers a request for the current
 * screenshot, pushes new ones and records the chosen actions. The state belongs to the module, so
 * beforeEach resets the modules and imports it again once the new fake core is in place.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SnapAction, SnapPreview } from '../../src/shared/contract/snap.ts'
import { installFakeCore } from '../testing/fake-core.ts'

let core: ReturnType<typeof installFakeCore>
let snap: typeof import('./snap-state.ts')
let actions: SnapAction[]
const preview = (thumb: string): SnapPreview => ({ thumb, width: 2, height: 1 })

beforeEach(async () => {
  vi.resetModules()
  actions = []
  core = installFakeCore({
    'snap:info': () => preview('first'),
    'snap:action': (action) => void actions.push(action),
  })
  snap = await import('./snap-state.ts')
})

const shown = () => snap.useSnap.getState().preview?.thumb

test('a page that has missed its first screenshot asks for it, and only the first answer to each one counts', async () => {
  snap.followSnaps()
  snap.answerSnap('cancel')
  await vi.waitFor(() => expect(shown()).toBe('first'))
  snap.answerSnap('copy')
  snap.answerSnap('cancel')
  core.push('snap:show', preview('second'))
  snap.answerSnap('cancel')
  // The first cancel came before any preview and the second after copy, so both are dropped. The
  // push allows a new answer, which the last cancel gives.
  expect(actions).toEqual(['copy', 'cancel'])
})

test('a screenshot that the core pushes is not replaced by the late answer to an earlier request', async () => {
  snap.followSnaps()
  core.push('snap:show', preview('pushed'))
  await vi.waitFor(() => expect(core.asked).toEqual(['snap:info']))
  await Promise.resolve()
  expect(shown()).toBe('pushed')
})
