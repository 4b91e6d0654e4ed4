import { mkdirSync, readdirSync, readFileSync, readlinkSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { copyDirAtomic } from './atomic-copy.ts'

const system = vi.hoisted(() => ({ refusesRenames: false }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const renameSync: typeof fs.renameSync = (from, to) => {
    if (system.refusesRenames) throw Object.assign(new Error('refused'), { code: 'EACCES' })
    fs.renameSync(from, to)
  }
  return { ...fs, renameSync }
})

useFreshHome()

test.each([false, true])(
  'a folder is replaced whole and leaves nothing behind (renames refused: %s)',
  (refused) => {
    system.refusesRenames = refused
    const inHome = (name: string) => join(homedir(), name)
    mkdirSync(inHome('new'))
    writeFileSync(inHome('new/program'), 'new')
    symlinkSync('program', inHome('new/link'))
    mkdirSync(inHome('installed'))
    writeFileSync(inHome('installed/left-over'), 'old')

    copyDirAtomic(inHome('new'), inHome('installed'))
    expect(readdirSync(homedir()).sort()).toEqual(['installed', 'new'])
    expect(readdirSync(inHome('installed')).sort()).toEqual(['link', 'program'])
    expect(readFileSync(inHome('installed/program'), 'utf8')).toBe('new')
    expect(readlinkSync(inHome('installed/link'))).toBe('program')
  },
)
