import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { useFreshHome } from '../src/testing/fresh-home.ts'
import { writeProgram } from '../src/testing/mac.ts'
import { inStandIn, writeWhole } from './local-service/data-folder.ts'
import { helperPrints, setPermissions } from './testing.ts'

useFreshHome()

const helper = (name: string) => join(import.meta.dirname, 'resources', name)
/**
 * A helper that exits with an error code makes this throw, so each use also checks for success.
 */
const run = (name: string, ...given: string[]) => execFileSync(helper(name), given, { encoding: 'utf8' })
const ASSIST = 'bin/Ombrel-Assist.app/Contents/MacOS/Ombrel-Assist'

test('a permission that is undecided is granted when Ombrel asks for it, and a denied one stays denied', () => {
  expect(run(ASSIST, '--probe-status')).toBe('mic: granted\nscreen: granted\naudio: granted\n')
  setPermissions({ mic: 'undetermined', screen: 'denied', input: 'denied' })
  // The status only reports, so the microphone is still undecided here. The probe below asks for
  // it, which is what grants it.
  expect(run(ASSIST, '--probe-status')).toContain('mic: undetermined')
  expect(run(ASSIST, '--probe-mic')).toContain('mic: granted')
  expect(run(ASSIST, '--probe-screen')).toContain('screen: denied')
  expect(run('OmbrelInputMonitor', '--probe-input')).toBe('denied\n')
})

test('the frames that a test has prepared are shown on the screen one after the other', () => {
  helperPrints('OmbrelScreenOCR', '{"hash":"a"}')
  helperPrints('OmbrelScreenOCR', '{"hash":"b"}')
  // Each run uses up one prepared line, so the third finds none left.
  const frames = [1, 2, 3].map(() => JSON.parse(run('OmbrelScreenOCR')))
  expect(frames).toEqual([{ hash: 'a' }, { hash: 'b' }, { error: 'no_window' }])
})

test('the screen shows the slides of the conversation that is being recorded', () => {
  // With pace 0, the elapsed time is multiplied by 0, so the conversation stays at 0 ms. Otherwise
  // another point could appear between the two runs and change the hash.
  const playing = { conversation: '1-harborline-pilot', since: Date.now(), pace: 0 }
  writeWhole(inStandIn('playing.json'), JSON.stringify(playing))
  const { hash, window, lines } = JSON.parse(run('OmbrelScreenOCR'))
  expect([window, lines.some(({ t }: { t: string }) => t === 'Harborline Freight: pilot offer')]).toEqual([
    'Harborline pilot: scope, price and start',
    true,
  ])
  expect(JSON.parse(run('OmbrelScreenOCR', '--prev', hash))).toMatchObject({ hash, unchanged: true })
})

test('the helper that sees who is speaking answers requests while it runs', async () => {
  const running = spawn(helper('OmbrelActiveSpeakerMonitor'))
  running.stdin.write('{"cmd":"dump"}\n')
  expect(JSON.parse(String(await once(running.stdout, 'data')))).toEqual({ event: 'dump', lines: [] })
  running.kill()
  await once(running, 'close')
})

test.each([
  ['macOS is still asking the user about it', 'exec sleep 5', 'paste_failed'],
  ['the user has refused it', 'exit 1', 'permission_missing'],
])('on a Mac, Ombrel hears that a text was not pasted, since %s', async (_, osascript, event) => {
  // The home folder comes first in PATH below, so this script is found before a real osascript.
  writeProgram(join(homedir(), 'osascript'), osascript)
  const running = spawn(helper('OmbrelInputMonitor'), {
    env: {
      ...process.env,
      PATH: `${homedir()}:${process.env.PATH}`,
      NODE_OPTIONS: `--import "data:text/javascript,Object.defineProperty(process,'platform',{value:'darwin'})"`,
    },
  })
  // The helper's file shows that it has started.
  await vi.waitUntil(() => existsSync(inStandIn('OmbrelInputMonitor')), 5000)
  running.stdin.write('{"cmd":"paste"}\n')
  expect(JSON.parse(String(await once(running.stdout, 'data')))).toEqual({ event })
  running.stdin.end()
  await once(running, 'close')
})
