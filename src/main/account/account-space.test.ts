import {
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { openSpace } from '../../testing/open-space.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { activeSpace, adoptLocalSpace, linkActiveSpace, openUserSpace, spaceFor } from './account-space.ts'
import { takeAccountSwitchNotice } from './switch-notice.ts'

useFreshHome()
useBareDesktop()
// `linkActiveSpace` and `openUserSpace` catch their errors and log them, so this spy is how a test
// notices a failed setup.
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => void vi.restoreAllMocks())

const signedIn = (userId?: string) => ({ signedIn: true, userId })

function write(path: string, text: string): void {
  mkdirSync(dirname(dataPath(path)), { recursive: true })
  writeFileSync(dataPath(path), text)
}
const read = (path: string) => readFileSync(dataPath(path), 'utf8')
/**
 * Gives the target exactly as it is stored in the link, and throws if the entry is a real file or
 * folder.
 */
const linkOf = (entry: string) => readlinkSync(dataPath(entry))

test('an account id becomes a safe folder name of its own', () => {
  expect(spaceFor({ signedIn: false, userId: 'kim' })).toBe('local')
  for (const id of [undefined, '  ', 'local', '..', '.hidden']) expect(spaceFor(signedIn(id))).toBe('local')
  // After trimming, the slash, the space, the backslash and the `é` each become one underscore,
  // while `@` and the dot stay.
  expect(spaceFor(signedIn(' a/b c\\é@x.co '))).toBe('a_b_c__@x.co')
  expect(spaceFor(signedIn('x'.repeat(200)))).toBe('x'.repeat(120))
})

test('a stored space name that could lead elsewhere is ignored', () => {
  // Unlike an account id, a stored name isn't cleaned but refused. With no links laid yet, `local`
  // is what remains.
  for (const [text, space] of Object.entries({
    ' kim \n': 'kim',
    '': 'local',
    '../x': 'local',
    'a/b': 'local',
  })) {
    write('users/.active', text)
    expect(activeSpace()).toBe(space)
  }
})

test('the first start moves older folders into the space and links to them', () => {
  write('wiki/default/page.md', 'mine')
  write('HEARTBEAT.md', 'check the mail')
  linkActiveSpace()
  // The second call finds links in place of the old folders and must leave them and the data
  // behind them alone.
  linkActiveSpace()
  expect(read('users/local/wiki/default/page.md')).toBe('mine')
  expect([read('wiki/default/page.md'), read('HEARTBEAT.md')]).toEqual(['mine', 'check the mail'])
  expect([linkOf('wiki'), linkOf('bot')]).toEqual(['users/local/wiki', 'users/local/bot'])
  expect(readdirSync(dataPath('bot'))).toEqual([])
  expect(read('users/.active')).toBe('local\n')
})

test('accounts that take turns each find their own work', () => {
  openSpace('kim')
  write('bot/todos.json', 'of kim')
  openSpace('lee')
  expect(existsSync(dataPath('bot', 'todos.json'))).toBe(false)
  openSpace('kim')
  expect(read('bot/todos.json')).toBe('of kim')
})

test('what has replaced a link stays with the account that was active', () => {
  openSpace('kim')
  write('memory/old.md', 'old')
  write('HEARTBEAT.md', 'old')
  // This removes only the link, so `old.md` stays in `users/kim/memory`, and the next `write`
  // creates a real folder at the top.
  rmSync(dataPath('memory'))
  rmSync(dataPath('HEARTBEAT.md'))
  write('memory/new.md', 'new')
  write('HEARTBEAT.md', 'new')
  openSpace('lee')
  expect(readdirSync(dataPath('memory'))).toEqual([])

  expect(read('users/kim/memory/new.md')).toBe('new')
  expect(read('users/kim/HEARTBEAT.md')).toBe('new')
  // The number in the name of the displaced folder can't be known here, so a pattern finds it.
  const kept = readdirSync(dataPath('users', 'kim')).filter((name) => /^memory\.before-\d+$/.test(name))
  expect(kept.map((name) => read(`users/kim/${name}/old.md`))).toEqual(['old'])
})

test('data that the user keeps elsewhere is reached through the space', () => {
  const elsewhere = join(process.env.HOME!, 'Documents')
  mkdirSync(join(elsewhere, 'wiki'), { recursive: true })
  mkdirSync(join(elsewhere, 'memory'))
  writeFileSync(join(elsewhere, 'wiki', 'page.md'), 'mine')
  writeFileSync(join(elsewhere, 'memory', 'kim.md'), 'Kim')
  mkdirSync(dataPath())
  symlinkSync(join(elsewhere, 'wiki'), dataPath('wiki'))
  // This target counts from the data folder. Moved unchanged into `users/local`, it would lead to
  // `users/Documents/memory`, so the read of `kim.md` below fails unless it is adapted.
  symlinkSync('../Documents/memory', dataPath('memory'))
  symlinkSync('/gone', dataPath('data'))
  linkActiveSpace()
  expect([linkOf('wiki'), linkOf('memory'), linkOf('data')]).toEqual([
    'users/local/wiki',
    'users/local/memory',
    'users/local/data',
  ])
  expect([read('wiki/page.md'), read('memory/kim.md')]).toEqual(['mine', 'Kim'])
  expect(lstatSync(dataPath('users', 'local', 'wiki')).isSymbolicLink()).toBe(true)

  // A missing external disk must not prevent the other links.
  rmSync(elsewhere, { recursive: true })
  // Gives the next call a link to lay while the targets of the others are gone.
  rmSync(dataPath('bot'))
  linkActiveSpace()
  expect(linkOf('bot')).toBe('users/local/bot')
  expect(console.error).not.toHaveBeenCalled()
})

test('a new account keeps the work that was done before it signed in', () => {
  linkActiveSpace()
  write('bot/todos.json', 'milk')
  expect(adoptLocalSpace('kim')).toBe(true)
  expect([activeSpace(), read('bot/todos.json'), linkOf('bot')]).toEqual(['kim', 'milk', 'users/kim/bot'])
  // `kim` is active by now, so the local space is no longer there to be taken over.
  expect(adoptLocalSpace('lee')).toBe(false)
})

test('an account is told once of what was recorded after a log-out from an earlier version', () => {
  openSpace('kim')
  openUserSpace()
  expect(takeAccountSwitchNotice()).toBeNull()
  write('users/local/data/note-taking/2026-11-02/10-00-00/session.json', '{}')
  openUserSpace()
  expect(takeAccountSwitchNotice()).toContain('~/.ombrel/users/local')
  // The session still lies in the local space, but the setting `unclaimedWorkTold` now keeps the
  // notice from being set again.
  openUserSpace()
  expect(takeAccountSwitchNotice()).toBeNull()
})

test('a data folder that cannot be set up is used as it is', () => {
  // No folder can be created below a file, so laying the links fails, and the error must be logged
  // instead of thrown.
  writeFileSync(dataPath(), 'a file in the place of the data folder')
  linkActiveSpace()
  expect(console.error).toHaveBeenCalledOnce()
})
