/*
 * Runs installService on a small build in a fresh home, and checks the files in the data folder as
 * well as the recorded launchctl calls. The tests share one bundle and then change it or the data
 * folder, which decides between a full copy and a mere refresh of helper, Python and skills.
 * systemCalls returns only the calls since it was last read, so some tests read it just to drop
 * the earlier ones.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { systemCalls, useLaunchd } from '../../../testing/launchd.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { writeProgram } from '../../../testing/mac.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { installService } from './install-service.ts'

useFreshHome()
useLocalPrograms()
useLaunchd()

const bundle = (...parts: string[]) => join(homedir(), 'resources', ...parts)
const installed = (...parts: string[]) => readFileSync(dataPath(...parts), 'utf8')
const reportsVersion = (version: string) => `echo "ombrel-daemon ${version}"`

function write(path: string, content: string | object): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content))
}

beforeEach(() => {
  // Without a packaged build whose resources contain a bin folder, installService returns at once.
  useDesktop(createDesk({ isPackaged: true, resourcesFolder: bundle() }))
  answer('GET /health', {})
  // The stamp is trimmed and loses its "v", which gives 1.4.2, the same version that the program
  // below reports. A second installation therefore finds nothing newer and takes the refresh path.
  write(bundle('bin/VERSION'), 'v1.4.2\n')
  writeProgram(bundle('bin/ombrel-daemon'), reportsVersion('1.4.2'))
  write(bundle('bin/uv'), 'uv')
  write(bundle('bin/Ombrel-Assist.app/Contents/MacOS/Ombrel-Assist'), 'assist 1')
  write(bundle('bin/python/VERSION'), '3.12.1')
  write(bundle('bin/python/bin/python3.12'), 'python')
  write(bundle('skills/notes/manifest.json'), { id: 'notes', version: 1 })
  write(bundle('skills/notes/__pycache__/x.pyc'), 'compiled')
  write(bundle('skills/gmail/manifest.json'), { id: 'gmail', version: 1 })
})

test('a first start installs the local service with all that it needs, and hands it to launchd', async () => {
  write(dataPath('skills/mine/manifest.json'), { id: 'mine', version: 1 })
  await installService()
  expect(installed('bin/ombrel-daemon')).toContain('1.4.2')
  // The bundled uv was written as a plain file, so its executable mode has to come from the
  // installation.
  expect(statSync(dataPath('bin/uv')).mode & 0o777).toBe(0o755)
  expect(installed('bin/Ombrel-Assist.app/Contents/MacOS/Ombrel-Assist')).toBe('assist 1')
  expect(installed('python-rt/current/VERSION')).toBe('3.12.1')
  expect(existsSync(dataPath('skills/notes/manifest.json'))).toBe(true)
  expect(existsSync(dataPath('skills/mine/manifest.json'))).toBe(true)
  expect(existsSync(dataPath('skills/notes/__pycache__'))).toBe(false)
  expect(existsSync(dataPath('skills/gmail'))).toBe(false)
  // The bundle has no ombrel-tray, so the menu-bar agent is skipped and adds no bootstrap of its
  // own.
  expect(systemCalls().filter((call) => call.includes('bootstrap'))).toHaveLength(1)
})

test('an installation that was interrupted is done again by the next start', async () => {
  // This folder is in the way of a program.
  write(dataPath('bin/uv/x'), '')
  await installService()
  // Programs are copied in order, and the failure at uv ends the loop before ombrel-daemon. With
  // no installed version to read, the next start copies everything again.
  expect(existsSync(dataPath('bin/ombrel-daemon'))).toBe(false)
  rmSync(dataPath('bin/uv'), { recursive: true })
  await installService()
  expect([installed('bin/uv'), installed('bin/ombrel-daemon')]).toEqual([
    'uv',
    expect.stringContaining('1.4.2'),
  ])
})

test('a newer local service stays, while its helper, Python and skills are those of the build', async () => {
  await installService()
  writeProgram(dataPath('bin/ombrel-daemon'), reportsVersion('2.0.0'))
  write(bundle('bin/Ombrel-Assist.app/Contents/MacOS/Ombrel-Assist'), 'assist 2')
  // This is lower than the installed 3.12.1 and is still copied, because Python stamps are
  // compared for equality, not for order.
  write(bundle('bin/python/VERSION'), '3.12.0')
  systemCalls()
  await installService()
  expect(installed('bin/ombrel-daemon')).toContain('2.0.0')
  expect(installed('bin/Ombrel-Assist.app/Contents/MacOS/Ombrel-Assist')).toBe('assist 2')
  expect(installed('python-rt/current/VERSION')).toBe('3.12.0')
  // A changed helper or Python alone sets neither newService nor newSkills, so the running service
  // is left alone.
  expect(systemCalls().some((call) => call.includes('bootout'))).toBe(false)

  // The local service reads its skills only when it starts.
  write(bundle('skills/notes/manifest.json'), { id: 'notes', version: 2 })
  // The service is still 2.0.0 and isn't replaced; the changed skill leads to the restart through
  // restartForSkills.
  await installService()
  expect(systemCalls().some((call) => call.includes('bootout'))).toBe(true)
})

test('a new local service does not interrupt a recording', async () => {
  await installService()
  systemCalls()
  // The stamp takes precedence over the program's own report, so 1.5.0 against the installed 1.4.2
  // counts as a new service.
  write(bundle('bin/VERSION'), '1.5.0')
  answer('GET /v1/note-taker/audio/active', { body: { sessions: [{ session_id: 'm1' }] } })
  await installService()
  expect(systemCalls().some((call) => call.includes('bootout'))).toBe(false)
})

test('a copy that fails does not prevent the rest of the installation', async () => {
  // Creating the bin folder fails on this file. The error is logged inside copyFromBundle, which
  // still returns its flags, so the launchd steps go on.
  write(dataPath('bin'), 'a file where the folder belongs')
  await installService()
  expect(installed('bin')).toBe('a file where the folder belongs')
  expect(systemCalls().some((call) => call.includes('bootstrap'))).toBe(true)
})
