/*
 * Starts the local service twice through the bootstrap and then restarts it, telling one process
 * from another by its pid. The environment is stubbed before the desktop is created, and the
 * service is stopped before the stubs go.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { daemonEnvironment, runningDaemon } from '../../../../stand-ins/testing.ts'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { getDaemonStatus } from '../local-service.ts'
import { bootstrapBackend } from './bootstrap.ts'
import { restartDaemon } from './supervision.ts'

useFreshHome()
beforeEach(() => {
  for (const [name, value] of Object.entries(daemonEnvironment())) vi.stubEnv(name, value)
  useDesktop(createDesk())
})
afterEach(async () => {
  await runningDaemon().stop()
  vi.unstubAllEnvs()
})

test('the local service is started once, and started anew on request', async () => {
  await bootstrapBackend()
  const { pid, reachable } = await getDaemonStatus()
  expect(reachable).toBe(true)
  // An unchanged pid shows that the second call left the running process alone.
  await bootstrapBackend()
  expect((await getDaemonStatus()).pid).toBe(pid)

  // Reachability would also hold for the old process, so the pid has to differ too.
  await restartDaemon({ requireReachable: true })
  const restarted = await getDaemonStatus()
  expect(restarted.reachable).toBe(true)
  expect(restarted.pid).not.toBe(pid)
})
