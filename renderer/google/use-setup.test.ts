/*
 * Checks that runSetup drops an action that is already running and accepts it again afterwards.
 * The fake core withholds its answer until the promise is resolved, so the two first calls surely
 * overlap.
 */
import { expect, test } from 'vitest'
import { installFakeCore } from '../testing/fake-core.ts'

test('a check that is under way is not begun again when the panel is closed and opened', async () => {
  const checked = Promise.withResolvers<void>()
  const core = installFakeCore({
    'google:action': async () => {
      await checked.promise
      return { ok: true, note: '' }
    },
  })
  // Imported only now, so the fake core is in place when the module loads.
  const { runSetup, useSetup } = await import('./use-setup.ts')
  const checks = [runSetup('verify'), runSetup('verify')]
  checked.resolve()
  await Promise.all(checks)
  expect(core.asked.filter((channel) => channel === 'google:action')).toHaveLength(1)
  expect(useSetup.getState().running).toBeNull()
  await runSetup('verify')
  expect(core.asked.filter((channel) => channel === 'google:action')).toHaveLength(2)
})
