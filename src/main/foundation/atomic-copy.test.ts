import { mkdirSync, readdirSync, readFileSync, readlinkSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { copyDirAtomic } from './atomic-copy.ts'

const system = vi.hoisted(() => ({ renameFailure: '' }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const renameSync: typeof fs.renameSync = (from, to) => {
    if (system.renameFailure) throw Object.assign(new Error('refused'), { code: system.renameFailure })
    fs.renameSync(from, to)
  }
  return { ...fs, renameSync }
})

useFreshHome()
const inHome = (name: string) => join(homedir(), name)
beforeEach(() => {
  mkdirSync(inHome('new'))
  writeFileSync(inHome('new/program'), 'new')
  symlinkSync('program', inHome('new/link'))
  mkdirSync(inHome('installed'))
  writeFileSync(inHome('installed/left-over'), 'old')
})

test.each(['', 'EACCES'])(
  'a folder is replaced with a complete copy, without leftovers (renames fail with "%s")',
  async (failure) => {
    system.renameFailure = failure
    await copyDirAtomic(inHome('new'), inHome('installed'))
    expect(readdirSync(homedir()).sort()).toEqual(['installed', 'new'])
    expect(readdirSync(inHome('installed')).sort()).toEqual(['link', 'program'])
    expect(readFileSync(inHome('installed/program'), 'utf8')).toBe('new')
    expect(readlinkSync(inHome('installed/link'))).toBe('program')
  },
)

test('when a replacement fails, the installed folder stays as it was', async () => {
  system.renameFailure = 'EIO'
  await expect(copyDirAtomic(inHome('new'), inHome('installed'))).rejects.toThrow('refused')
  expect(readdirSync(homedir()).sort()).toEqual(['installed', 'new'])
  expect(readdirSync(inHome('installed'))).toEqual(['left-over'])
})
