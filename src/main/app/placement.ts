// Where the application itself lives on macOS.

import { spawn, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { basename } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { getSpotlightVersion, setSpotlightVersion } from '../foundation/settings.ts'

const COMMAND_MS = 120_000
const LSREGISTER =
  '/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister'

/**
 * Updates and the menu-bar agent expect the application in the Applications folder: a copy launched elsewhere installs
 * itself there. True when this process must end, because the installed copy carries on.
 */
export function relocateToApplications(): boolean {
  const { application } = desktop
  const bundle = runningBundle()
  if (!bundle || application.isInApplicationsFolder()) return false
  if (!application.takeSingleInstanceLock()) {
    console.log('[install] launched outside /Applications while Ombrel is already running — leaving it alone')
    return true
  }
  // The installed copy is about to take it.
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

/** Spotlight finds a freshly copied application late or never; it is asked once for each version. */
export function nudgeSpotlight(): void {
  const { application } = desktop
  const bundle = runningBundle()
  if (!bundle || !application.isInApplicationsFolder()) return
  if (getSpotlightVersion() === application.version) return
  try {
    const now = new Date()
    utimesSync(bundle, now, now)
  } catch {
    // Only the owner of the bundle may; the requests below don't depend on it.
  }
  spawn(LSREGISTER, ['-f', bundle], { stdio: 'ignore' }).on('error', () => {})
  const indexing = spawn('mdimport', [bundle], { stdio: 'ignore' })
  indexing.on('error', (error) => console.warn('[install] Spotlight could not be asked:', error))
  indexing.on('exit', (exitCode) => {
    console.log(`[install] Spotlight asked to index ${bundle} (mdimport ${exitCode})`)
    if (exitCode === 0) setSpotlightVersion(application.version)
  })
}

/** The menu-bar agent reads here which application it has to open. */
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

/** The bundle of an installed build on macOS; null for everything else. */
function runningBundle(): string | null {
  const { isPackaged, executable } = desktop.application
  const end = executable.indexOf('.app/')
  return process.platform === 'darwin' && isPackaged && end > 0
    ? executable.slice(0, end + '.app'.length)
    : null
}

/** Copies beside the destination first, so that a half copied application never stands there. */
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
