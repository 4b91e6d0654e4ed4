import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { appendFileSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { exportUserData, removeUnfinishedExports } from './export-data.ts'

/** What happens at the moment when a data file is opened or read, or when the archive is created or written. */
const events = vi.hoisted(() => {
  const quiet = { open: () => {}, read: () => {}, make: () => {}, write: () => {} }
  return { quiet, now: quiet }
})
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const openSync = (...args: Parameters<typeof fs.openSync>) => {
    if (String(args[0]).endsWith('a.md')) events.now.open()
    return fs.openSync(...args)
  }
  const readSync = (...args: Parameters<typeof fs.readSync>) => {
    events.now.read()
    return fs.readSync(...args)
  }
  return { ...fs, openSync, readSync }
})
vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  const open = async (...args: Parameters<typeof fs.open>) => {
    events.now.make()
    const file = await fs.open(...args)
    const write = file.write.bind(file) as (...args: unknown[]) => Promise<unknown>
    return Object.assign(file, {
      write: async (...args: unknown[]) => {
        events.now.write()
        return write(...args)
      },
    })
  }
  return { ...fs, open }
})

useFreshHome()
const archive = () => join(homedir(), 'backup.zip')
const saveFile = vi.fn(async (): Promise<string | null> => archive())
useBareDesktop({ dialogs: { saveFile } })
afterEach(() => {
  events.now = events.quiet
  vi.restoreAllMocks()
})

const unzip = (...args: string[]) => execFileSync('unzip', args, { encoding: 'utf8', maxBuffer: 1e7 })
const failing = (code: string, syscall: string) => () => {
  throw Object.assign(new Error(code), { code, syscall, path: archive() })
}

test("the archive has the account's data without secrets and without what lies elsewhere", async () => {
  const kept = {
    'wiki/work/wiki/a b.md': '# 中文',
    'wiki/work/.git/config': 'url = https://ann:key@git.example/notes',
    'data/note-taking/x/session.json': '{}',
    'bot/mcp-tools.md': '',
    'chat-attachments/1-a/plan.md': 'The plan',
    'HEARTBEAT.md': 'Check the mail',
  }
  const left = ['wiki/.DS_Store', 'wiki/a.md.tmp-1-2-abc', 'bot/mcp-servers.json', 'bot/mcp-auth.json.bad-1']
  for (const [path, text] of Object.entries(kept)) writeData(`users/ann/${path}`, text)
  for (const path of [...left, 'bot/workspace-snapshots/1/.env', 'gws/token.json'])
    writeData(`users/ann/${path}`, 'secret')
  writeData('users/bo/wiki/theirs.md', 'secret')
  writeData('desktop-settings.json', { google: { proxy: 'http://ann:p@ss@proxy:80' }, mail: 'ann@a.com' })
  writeData('logs/main.log', 'secret')
  mkdirSync(dataPath('users/ann/wiki/empty'))
  symlinkSync(dataPath('users/ann/gws'), dataPath('users/ann/wiki/link'))
  for (const entry of ['wiki', 'data', 'bot', 'chat-attachments', 'HEARTBEAT.md'])
    symlinkSync(`users/ann/${entry}`, dataPath(entry))

  expect(await exportUserData()).toEqual({ ok: true, path: archive() })
  const names = unzip('-Z1', archive()).trim().split('\n')
  expect(names.filter((name) => !name.endsWith('/')).sort()).toEqual(
    [...Object.keys(kept), 'desktop-settings.json'].sort(),
  )
  expect(names).toContain('wiki/empty/')
  expect(unzip('-p', archive(), '*/a b.md')).toBe('# 中文')
  expect(unzip('-p', archive(), '*/config')).toBe('url = https://git.example/notes')
  expect(JSON.parse(unzip('-p', archive(), 'desktop-settings.json'))).toEqual({
    google: { proxy: 'http://proxy:80' },
    mail: 'ann@a.com',
  })
})

test('nothing is exported when there is no data, or when the user chooses no place for the archive', async () => {
  expect(await exportUserData()).toEqual({ ok: false, error: 'Nothing to export yet.' })
  saveFile.mockResolvedValueOnce(null)
  expect(await exportUserData()).toEqual({ ok: false, error: 'canceled' })
  expect(readdirSync(homedir())).toEqual([])
})

test.each<[what: string, happens: Partial<typeof events.quiet>, error: string]>([
  ['a full disk', { write: failing('ENOSPC', 'write') }, 'the disk is full'],
  ['a disk that is pulled out', { write: failing('EIO', 'write') }, 'try another folder or disk'],
  [
    'a folder that may not be written to',
    { make: failing('EACCES', 'open') },
    "isn't allowed to write to that folder",
  ],
  ['a file that may not be read', { open: failing('EACCES', 'open') }, '"wiki/a.md" can\'t be read'],
  ['a file that the disk fails to read', { read: failing('EIO', 'read') }, '"wiki/a.md" can\'t be read'],
  [
    'a file that another program keeps rewriting',
    { read: () => writeFileSync(dataPath('wiki/a.md'), randomBytes(2_000_000)) },
    'Another program is writing to "wiki/a.md"',
  ],
  [
    'a file that another program keeps emptying',
    { read: () => writeFileSync(dataPath('wiki/a.md'), ''), open: () => writeData('wiki/a.md', 'x') },
    'Another program is writing to "wiki/a.md"',
  ],
])('no archive is left, and the user reads why, after an export with %s', async (_, happens, error) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  writeData('wiki/a.md', randomBytes(2_000_000).toString('base64'))
  events.now = { ...events.quiet, ...happens }
  expect(await exportUserData()).toEqual({ ok: false, error: expect.stringContaining(error) })
  expect(readdirSync(homedir())).toEqual(['.ombrel'])
})

test('a transcript that is still growing is exported as it was when the export came to it, even a long one', async () => {
  const transcript = randomBytes(2_000_000).toString('base64')
  writeData('data/a.md', transcript)
  events.now = { ...events.quiet, read: () => appendFileSync(dataPath('data/a.md'), 'more') }
  expect(await exportUserData()).toMatchObject({ ok: true })
  expect(unzip('-p', archive())).toBe(transcript)
})

test('a quit removes an unfinished archive', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  writeData('wiki/a.md', 'text')
  const left: string[][] = []
  events.now = {
    ...events.quiet,
    read: () => {
      left.push(readdirSync(homedir()))
      removeUnfinishedExports()
      left.push(readdirSync(homedir()))
    },
  }
  await exportUserData()
  expect(left).toEqual([['.ombrel', expect.stringContaining('backup.zip.tmp-')], ['.ombrel']])
})

test('a file that is rewritten while it is being read is read again', async () => {
  writeData('wiki/a.md', 'old text')
  events.now = {
    ...events.quiet,
    read: () => {
      events.now = events.quiet
      writeFileSync(dataPath('wiki/a.md'), 'new')
    },
  }
  expect(await exportUserData()).toMatchObject({ ok: true })
  expect(unzip('-p', archive())).toBe('new')
})
