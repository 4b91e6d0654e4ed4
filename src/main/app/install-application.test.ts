import { mkdirSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Desktop, useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useMac, writeProgram } from '../../testing/mac.ts'
import { nudgeSpotlight, publishBundlePath, relocateToApplications } from './install-application.ts'

let isInstalled = false
vi.mock('node:fs', async (load) => {
  const fs = await load<typeof import('node:fs')>()
  const existsSync = (path: string) => (path.startsWith('/Applications/') ? isInstalled : fs.existsSync(path))
  return { ...fs, existsSync }
})

useFreshHome()
useMac()

// Scripts take the place of the system's commands. They only record how they were called, with each argument in
// brackets.
const RECORD = `{ printf '%s' "$(basename "$0")"; printf ' [%s]' "$@"; echo; } >> "$HOME/commands"`
const systemPath = process.env.PATH

beforeEach(() => {
  isInstalled = false
  process.env.PATH = `${join(homedir(), 'commands.d')}:${systemPath}`
  for (const name of ['rm', 'ditto', 'xattr', 'mv', 'mdimport', 'open', 'osascript']) command(name, RECORD)
})
afterEach(() => {
  process.env.PATH = systemPath
})

function command(name: string, script: string): void {
  writeProgram(join(homedir(), 'commands.d', name), script)
}

function commands(): string[] {
  try {
    return readFileSync(join(homedir(), 'commands'), 'utf8').trim().split('\n')
  } catch {
    return []
  }
}

function launch(bundle: string, application: Partial<Desktop['application']> = {}): void {
  useDesktop({
    application: {
      version: '1.0.0',
      isPackaged: true,
      executable: `${bundle}/Contents/MacOS/Ombrel`,
      isInApplicationsFolder: () => false,
      takeSingleInstanceLock: () => true,
      releaseSingleInstanceLock: () => {},
      ...application,
    },
  } as Desktop)
}

test('a copy that is started elsewhere installs itself and starts the installed copy', () => {
  launch('/Volumes/Ombrel/Ombrel.app')
  expect(relocateToApplications()).toBe(true)
  const temporary = `/Applications/Ombrel.app.installing-${process.pid}`
  expect(commands()).toEqual([
    `rm [-rf] [${temporary}]`,
    `ditto [--noqtn] [/Volumes/Ombrel/Ombrel.app] [${temporary}]`,
    `xattr [-dr] [com.apple.quarantine] [${temporary}]`,
    `mv [-f] [${temporary}] [/Applications/Ombrel.app]`,
    'mdimport [/Applications/Ombrel.app]',
    'open [-n] [/Applications/Ombrel.app]',
  ])
})

test('an installed copy is opened and not replaced', () => {
  isInstalled = true
  launch('/Volumes/Ombrel/Ombrel.app')
  expect(relocateToApplications()).toBe(true)
  expect(commands()).toEqual([
    'xattr [-dr] [com.apple.quarantine] [/Applications/Ombrel.app]',
    'mdimport [/Applications/Ombrel.app]',
    'open [-n] [/Applications/Ombrel.app]',
  ])
})

test('a failed installation leaves no incomplete copy and tells the user what to do, whatever the application is called', () => {
  command('ditto', `${RECORD}; echo "No space left" >&2; exit 1`)
  const name = 'Ombrel" & (do shell script "true") & "'
  launch(`/Users/ada/Downloads/${name}.app`)
  expect(relocateToApplications()).toBe(false)
  const [, , cleaning, dialog] = commands()
  expect(cleaning).toBe(`rm [-rf] [/Applications/${name}.app.installing-${process.pid}]`)
  expect(dialog).toMatch(/^osascript /)
  const [script, values] = dialog!.split(' [end run] ')
  expect(script).not.toContain('Ombrel')
  expect(values).toBe(
    `[Install ${name}] [To install ${name}, drag it onto the Applications folder in the installer window, then open ${name} from your Applications folder.]`,
  )
})

test('nothing is installed beside a running application, from the Applications folder or from sources', () => {
  launch('/Volumes/Ombrel/Ombrel.app', { takeSingleInstanceLock: () => false })
  expect(relocateToApplications()).toBe(true)
  launch('/Applications/Ombrel.app', { isInApplicationsFolder: () => true })
  expect(relocateToApplications()).toBe(false)
  launch('/work/Electron.app', { isPackaged: false })
  expect(relocateToApplications()).toBe(false)
  expect(commands()).toEqual([])
})

test('Spotlight is asked at each launch until it has indexed the version once', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const bundle = join(homedir(), 'Ombrel.app')
  mkdirSync(bundle)
  const start = async (version: string) => {
    log.mockClear()
    launch(bundle, { version, isInApplicationsFolder: () => true })
    nudgeSpotlight()
    await vi.waitFor(() => expect(log).toHaveBeenCalled())
  }
  command('mdimport', `${RECORD}; exit 1`)
  await start('1.0.0')
  command('mdimport', RECORD)
  await start('1.0.0')
  expect(commands()).toHaveLength(2)

  nudgeSpotlight()
  await start('1.1.0')
  expect(commands()).toHaveLength(3)
})

test('the menu-bar agent finds the application that ran last', () => {
  launch('/Applications/Ombrel.app')
  publishBundlePath()
  launch('/Applications/Ombrel Beta.app')
  publishBundlePath()
  expect(readFileSync(join(homedir(), '.ombrel/desktop.bundle'), 'utf8')).toBe(
    '/Applications/Ombrel Beta.app',
  )
})
