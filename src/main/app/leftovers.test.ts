import { existsSync, mkdirSync, readdirSync, symlinkSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { sweepLeftovers } from './leftovers.ts'

// Simulates a process that ends in the middle of a write: nothing is renamed or removed any more.
const crash = vi.hoisted(() => ({ isNow: false }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const renameSync: typeof fs.renameSync = (from, to) => {
    if (crash.isNow) throw new Error('killed')
    fs.renameSync(from, to)
  }
  const rmSync: typeof fs.rmSync = (...args) => {
    if (!crash.isNow) fs.rmSync(...args)
  }
  return { ...fs, renameSync, rmSync }
})

const HOUR_MS = 60 * 60 * 1000
const MEETING = 'users/ann/data/note-taking/2026-09-16/14-04-16_sync'

useFreshHome()
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() })
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('the unfinished files of interrupted writes are removed after a day, wherever they are', async () => {
  const written = ['desktop-settings.json', 'bot/vocabulary.json', `${MEETING}/finalize.json`]
  crash.isNow = true
  for (const path of written) expect(() => writeFileAtomicSync(dataPath(path), '{}')).toThrow()
  crash.isNow = false
  const replaced = ['bin/ombrel-daemon.tmp-812', 'python-rt/current.old-812/bin/python']
  for (const path of replaced) writeData(path, 'token')
  symlinkSync('users/ann/bot', dataPath('bot.link-812'))
  const left = () =>
    readdirSync(dataPath(), { recursive: true, encoding: 'utf8' }).filter((path) =>
      /\.(?:tmp|old|link)-/.test(basename(path)),
    )
  const all = left()
  expect(all).toHaveLength(written.length + replaced.length + 1)

  vi.setSystemTime(Date.now() + 23 * HOUR_MS)
  await sweepLeftovers()
  expect(left()).toEqual(all)
  vi.setSystemTime(Date.now() + 2 * HOUR_MS)
  await sweepLeftovers()
  expect(left()).toEqual([])
})

test('files that only look like leftovers, or that the user keeps in a linked folder, are not removed', async () => {
  const theirs = [
    `${MEETING}/notes.md`,
    `${MEETING}/notes.md.bad-1790000000000`,
    'users/ann/wiki/work/plans.old-2025/a.md',
    'users/ann/wiki/work/draft.tmp-2.md',
    'skills/mail.old-2/manifest.json',
    'python-rt/current/lib/x.tmp-1-1-abc',
  ]
  for (const path of theirs) writeData(path, 'x')
  mkdirSync(join(homedir(), 'Documents'))
  writeData('../Documents/a.json.tmp-1-1-abc', 'x')
  symlinkSync(join(homedir(), 'Documents'), dataPath('users/ann/bot'))
  vi.setSystemTime(Date.now() + 48 * HOUR_MS)
  await sweepLeftovers()
  for (const path of [...theirs, '../Documents/a.json.tmp-1-1-abc'])
    expect(existsSync(dataPath(path)), path).toBe(true)
})
