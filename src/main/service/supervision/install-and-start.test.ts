/*
 * Installs and starts the local service twice and then restarts it, with the pid as proof of
 * whether a process was kept or replaced. The hooks stub the environment before each run and stop
 * the service afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { localServiceEnvironment, runningLocalService } from '../../../../stand-ins/testing.ts'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { checkLocalService } from '../local-service.ts'
import { installAndStartService } from './install-service.ts'
import { restartLocalService } from './supervision.ts'

useFreshHome()
beforeEach(() => {
  for (const [name, value] of Object.entries(localServiceEnvironment())) vi.stubEnv(name, value)
  useDesktop(createDesk())
})
afterEach(async () => {
  // A process from spawnService is detached and outlives its parent, so it has to be stopped
  // explicitly.
  await runningLocalService().stop()
  vi.unstubAllEnvs()
})

test('the local service is started once, and restarted on request', async () => {
  await installAndStartService()
  const { pid, reachable } = await checkLocalService()
  expect(reachable).toBe(true)
  // This call must find the service running; a second start would show up as another pid.
  await installAndStartService()
  expect((await checkLocalService()).pid).toBe(pid)

  await restartLocalService({ requireReachable: true })
  const restarted = await checkLocalService()
  expect(restarted.reachable).toBe(true)
  expect(restarted.pid).not.toBe(pid)
})
