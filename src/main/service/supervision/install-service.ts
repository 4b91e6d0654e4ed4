import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { desktop } from '../../../platform/desktop.ts'
import { copyDirAtomic, copyFileAtomic } from '../../foundation/atomic-copy.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { ASSIST_EXECUTABLE } from '../../foundation/system/permissions.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { getActiveSession } from '../active-session.ts'
import { runServiceStart } from '../service-start.ts'
import { syncSkillsCatalog } from '../skills-catalog.ts'
import { ensureMenuBarAgent } from './menu-bar-agent.ts'
import { ensureServiceAgent, supervisingUser } from './service-agent.ts'
import { bundledServiceVersion, compareVersions, execVersion, readStamp } from './service-version.ts'
import { startServiceWatchdog } from './service-watchdog.ts'
import { endEndpointProcess } from './serving-process.ts'
import { ensureServiceRuns, restartLocalService, restoreSupervisedService } from './supervision.ts'

interface Copied {
  /** A new version of the local service was copied to the data folder. */
  newService: boolean
  /** The skills have changed, and the local service has to register them. */
  newSkills: boolean
}

/**
 * The local service comes last. Its version says that everything is installed, so after a quit before that, the next
 * start does it again.
 */
const PROGRAMS = ['ombrel-tray', 'uv', 'ombrel-daemon']
const ASSIST_APP = 'Ombrel-Assist.app'
const PYTHON = join('bin', 'python3.12')

/** Installs what is new in this build, and makes sure that the local service is running. */
export function installAndStartService(): Promise<void> {
  return runServiceStart(async () => {
    await installService()
    await ensureServiceRuns()
  })
}

/**
 * Installs the local service that comes with an installed build, with its helper, Python and skills, and lets launchd
 * run it. Everything is copied first, so that a failed copy doesn't affect the running local service.
 */
export async function installService(): Promise<void> {
  const resources = desktop.application.resourcesFolder
  if (!desktop.application.isPackaged || !existsSync(join(resources, 'bin'))) return

  const copied = await copyFromBundle(resources)
  await attempt('daemon agent setup failed', () => setUpServiceAgent(copied.newService))
  if (copied.newSkills && !copied.newService) await restartForSkills()
  await attempt('daemon reconcile failed', restoreSupervisedService)
  startServiceWatchdog()
  await attempt('tray agent setup failed', ensureMenuBarAgent)
}

/** Runs one step of the installation. Its failure is logged and doesn't prevent the next steps. */
const attempt = (failure: string, step: () => void | Promise<void>) => tryOrLog(`[backend] ${failure}`, step)

async function copyFromBundle(resources: string): Promise<Copied> {
  const copied: Copied = { newService: false, newSkills: false }
  await attempt('install failed', async () => {
    const bundled = await bundledServiceVersion(resources)
    const installed = await execVersion(dataPath('bin', 'ombrel-daemon'))
    if (!installed || compareVersions(installed, bundled) < 0) {
      console.log(`[backend] installing backend v${bundled} (had ${installed ?? 'none'})`)
      await installFromBundle(resources)
      copied.newService = true
      return
    }
    copied.newSkills = syncSkillsCatalog()
    await attempt('Ombrel-Assist refresh failed', () => refreshAssistIfChanged(resources))
    await attempt('Python runtime install failed', () => installPythonRuntime(resources))
  })
  return copied
}

async function installFromBundle(resources: string): Promise<void> {
  mkdirSync(dataPath('bin'), { recursive: true })
  const assist = join(resources, 'bin', ASSIST_APP)
  if (existsSync(assist)) {
    await attempt('Ombrel-Assist install failed', () => copyDirAtomic(assist, dataPath('bin', ASSIST_APP)))
  }
  await attempt('Python runtime install failed', () => installPythonRuntime(resources))
  for (const program of PROGRAMS) {
    const bundled = join(resources, 'bin', program)
    if (existsSync(bundled)) await copyFileAtomic(bundled, dataPath('bin', program))
  }
  removeOldWrapper()
  syncSkillsCatalog()
  console.log('[backend] installed bundled backend → ~/.ombrel')
}

/** Removes the application in which earlier versions wrapped the local service. */
function removeOldWrapper(): void {
  const wrapper = dataPath('bin', 'Ombrel-Daemon.app')
  if (!existsSync(wrapper)) return
  rmSync(wrapper, { recursive: true })
  console.log('[backend] removed stale Ombrel-Daemon.app wrapper')
}

async function installPythonRuntime(resources: string): Promise<void> {
  const bundled = join(resources, 'bin', 'python')
  const runtime = dataPath('python-rt', 'current')
  const stamp = readStamp(join(bundled, 'VERSION'))
  if (!stamp || !existsSync(join(bundled, PYTHON))) return
  const installed = readStamp(join(runtime, 'VERSION'))
  if (stamp === installed && existsSync(join(runtime, PYTHON))) return
  console.log(`[backend] installing Python runtime ${stamp} (had ${installed ?? 'none'})`)
  mkdirSync(dataPath('python-rt'), { recursive: true })
  await copyDirAtomic(bundled, runtime)
}

async function refreshAssistIfChanged(resources: string): Promise<void> {
  const bundled = join(resources, 'bin', ASSIST_EXECUTABLE)
  const installed = dataPath('bin', ASSIST_EXECUTABLE)
  if (!existsSync(bundled)) return
  if (existsSync(installed) && readFileSync(installed).equals(readFileSync(bundled))) return
  await copyDirAtomic(join(resources, 'bin', ASSIST_APP), dataPath('bin', ASSIST_APP))
  console.log('[backend] refreshed Ombrel-Assist.app from the bundle')
}

async function setUpServiceAgent(isNewService: boolean): Promise<void> {
  const mayRestart = isNewService && !(await getActiveSession())
  if (isNewService && !mayRestart) {
    console.log('[backend] new daemon installed but a recording is active — restart deferred')
  }
  const uid = supervisingUser()
  if (mayRestart && uid) await endEndpointProcess(uid, { force: 'a new daemon was installed' })
  ensureServiceAgent(mayRestart)
}

async function restartForSkills(): Promise<void> {
  if (await getActiveSession()) {
    console.log('[backend] skills changed but a session is active — daemon restart deferred')
    return
  }
  console.log('[backend] restarting daemon to register the new skills')
  await attempt('daemon restart failed', restartLocalService)
}
