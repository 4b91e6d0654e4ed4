// Installs the application in the Applications folder of macOS, and tells Spotlight and the menu-bar agent where it is.

import { spawn, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { basename } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readSetting, tryChangeSettings } from '../foundation/settings.ts'

const COMMAND_MS = 120_000
const LSREGISTER =
  '/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister'

/**
 * Installs a copy that was started elsewhere in the Applications folder, where updates and the menu-bar agent expect
 * it. Returns true when this process must end, because the installed copy takes over.
 */
export function relocateToApplications(): boolean {
  const { application } = desktop
  const bundle = runningBundle()
  if (!bundle || application.isInApplicationsFolder()) return false
  if (!application.takeSingleInstanceLock()) {
    console.log('[install] launched outside /Applications while Ombrel is already running — leaving it alone')
    return true
  }
  // The installed copy takes the lock when it starts.
  application.releaseSingleInstanceLock()

  const destination = `/Applications/${basename(bundle)}`
  const isTranslocated = application.executable.includes('/AppTranslocation/')
  console.log(
    `[install] launched outside /Applications (translocated=${isTranslocated}) — installing → ${destination}`,
  )
  try {
    if (existsSync(destination)) run('xattr', '-dr', 'com.apple.quarantine', destination)
    else copyBundle(bundle, destination)
    run('mdimport', destination)
    mustRun('open', '-n', destination)
    return true
  } catch (error) {
    console.error('[install] auto-install to /Applications failed:', error)
    explainInstallation(basename(bundle, '.app'))
    return false
  }
}

/**
 * Asks Spotlight to index the application, until that has worked once for this version. Without being asked, Spotlight
 * finds a newly copied application late or never.
 */
export function nudgeSpotlight(): void {
  const { application } = desktop
  const bundle = runningBundle()
  if (!bundle || !application.isInApplicationsFolder()) return
  if (readSetting('spotlightIndexedVersion') === application.version) return
  try {
    const now = new Date()
    utimesSync(bundle, now, now)
  } catch {
    // Only the owner of the application may change its time. The requests below work without that.
  }
  spawn(LSREGISTER, ['-f', bundle], { stdio: 'ignore' }).on('error', () => {})
  const indexing = spawn('mdimport', [bundle], { stdio: 'ignore' })
  indexing.on('error', (error) => console.warn('[install] Spotlight could not be asked:', error))
  indexing.on('exit', (exitCode) => {
    console.log(`[install] Spotlight asked to index ${bundle} (mdimport ${exitCode})`)
    if (exitCode === 0) tryChangeSettings({ spotlightIndexedVersion: application.version })
  })
}

/** Writes where the application is, so that the menu-bar agent can open it. */
export function publishBundlePath(): void {
  const bundle = runningBundle()
  if (!bundle) return
  try {
    mkdirSync(dataPath(), { recursive: true })
    writeFileSync(dataPath('desktop.bundle'), bundle)
  } catch (error) {
    console.warn('[install] could not record the bundle path for the tray:', error)
  }
}

/** Returns the path of the application when it is an installed build on macOS; null otherwise. */
function runningBundle(): string | null {
  const { isPackaged, executable } = desktop.application
  const end = executable.indexOf('.app/')
  return process.platform === 'darwin' && isPackaged && end > 0
    ? executable.slice(0, end + '.app'.length)
    : null
}

/** Copies the application to a temporary name first, so that an incomplete copy never takes its place. */
function copyBundle(bundle: string, destination: string): void {
  const temporary = `${destination}.installing-${process.pid}`
  run('rm', '-rf', temporary)
  try {
    mustRun('ditto', '--noqtn', bundle, temporary)
    run('xattr', '-dr', 'com.apple.quarantine', temporary)
    mustRun('mv', '-f', temporary, destination)
  } catch (error) {
    run('rm', '-rf', temporary)
    throw error
  }
}

function explainInstallation(name: string): void {
  run(
    'osascript',
    '-e',
    'on run {heading, explanation}',
    '-e',
    'display dialog explanation with title heading buttons {"OK"} default button "OK" with icon note',
    '-e',
    'end run',
    `Install ${name}`,
    `To install ${name}, drag it onto the Applications folder in the installer window, then open ${name} from your Applications folder.`,
  )
}

function run(program: string, ...args: string[]) {
  return spawnSync(program, args, { encoding: 'utf8', timeout: COMMAND_MS })
}

function mustRun(program: string, ...args: string[]): void {
  const { status, stderr, error } = run(program, ...args)
  if (status !== 0) throw new Error(`${program} failed (${status}): ${stderr || error?.message || ''}`)
}
