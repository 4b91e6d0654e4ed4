import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { watchFlushes } from '../../testing/power-cut.ts'
import {
  changeFilesAtomic,
  type TextChange,
  writeFileAtomicSync,
  writeFileInBackground,
  writeJsonAtomicSync,
} from './atomic-write.ts'
import { closeDataFolder, dataPath } from './data-folder.ts'

// Refused renames are simulated: no real folder refuses them to every user on every machine.
const refusal = vi.hoisted(() => ({ code: '', of: '' }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const renameSync: typeof fs.renameSync = (from, to) => {
    if (refusal.code && String(to).endsWith(refusal.of)) throw Object.assign(new Error('refused'), refusal)
    fs.renameSync(from, to)
  }
  return { ...fs, renameSync }
})

useFreshHome()
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => {
  Object.assign(refusal, { code: '', of: '' })
  vi.restoreAllMocks()
})

test('a file is replaced in one step, and a failure changes nothing', () => {
  const path = dataPath('new', 'folder', 'state.json')
  writeJsonAtomicSync(path, 1)
  writeJsonAtomicSync(path, 2)
  expect(readFileSync(path, 'utf8')).toBe('2')

  refusal.code = 'EXDEV'
  expect(() => writeJsonAtomicSync(path, 3)).toThrow("Couldn't save that")
  expect(readFileSync(path, 'utf8')).toBe('2')
  expect(readdirSync(dataPath('new', 'folder'))).toEqual(['state.json'])
})

test('a folder that refuses renames is written in place, with one warning', () => {
  for (const code of ['EPERM', 'EACCES']) {
    refusal.code = code
    writeJsonAtomicSync(dataPath('json'), code, 0o600)
    expect(readFileSync(dataPath('json'), 'utf8')).toBe(`"${code}"`)
  }
  expect(readdirSync(dataPath())).toEqual(['json'])
  expect(statSync(dataPath('json')).mode & 0o777).toBe(0o600)
  expect(vi.mocked(console.warn).mock.calls).toEqual([
    ['[atomicWrite] rename refused (EPERM); writing files in place from now on'],
  ])
})

const WRITERS: [string, (path: string) => unknown][] = [
  ['a state file', (path) => writeJsonAtomicSync(path, 'new')],
  ['a large file', (path) => writeFileInBackground(path, [Buffer.from('new')])],
  [
    'one of several texts',
    (path) => {
      if (!existsSync(path)) writeFileAtomicSync(path, '')
      return [...changeFilesAtomic([{ path, before: readFileSync(path, 'utf8'), after: 'new' }])]
    },
  ],
]

test.each(WRITERS)('%s is on the disk soon after it was written', async (_, write) => {
  mkdirSync(dataPath())
  const disk = await watchFlushes(dataPath())
  await write(dataPath('file'))
  await vi.waitFor(() => expect(disk.unflushed()).toEqual([]))
  disk.cutPower()
  expect(readFileSync(dataPath('file'), 'utf8')).toMatch(/new/)
})

test.each(WRITERS)(
  '%s is closed to other users of the machine, unless its owner has opened it',
  async (_, write) => {
    mkdirSync(dataPath(), { mode: 0o755 })
    closeDataFolder()
    const path = dataPath('folder', 'file')
    const modes = async () => {
      await write(path)
      return [dataPath(), dataPath('folder'), path].map((entry) => (statSync(entry).mode & 0o777).toString(8))
    }
    expect(await modes()).toEqual(['700', '700', '600'])
    chmodSync(path, 0o664)
    expect(await modes()).toEqual(['700', '700', '664'])
  },
)

test('a linked file stays a link, and its content goes to where the link leads', () => {
  const dotfiles = join(homedir(), 'dotfiles')
  mkdirSync(dotfiles)
  mkdirSync(dataPath('users', 'ann'), { recursive: true })
  writeFileSync(join(dotfiles, 'settings.json'), 'old')
  // `settings.json` leads to the dotfiles over two links, `bot/todos.json` from a linked folder to a file that doesn't
  // exist yet, and `loop` to itself.
  symlinkSync('dotfiles/settings.json', join(homedir(), 'settings.json'))
  symlinkSync('../settings.json', dataPath('settings.json'))
  symlinkSync('users/ann', dataPath('bot'))
  symlinkSync('../todos.json', dataPath('bot', 'todos.json'))
  symlinkSync('loop', dataPath('loop'))

  writeFileAtomicSync(dataPath('settings.json'), 'new')
  writeFileAtomicSync(dataPath('bot', 'todos.json'), 'todos')
  expect(readFileSync(join(dotfiles, 'settings.json'), 'utf8')).toBe('new')
  expect(readFileSync(dataPath('users', 'todos.json'), 'utf8')).toBe('todos')
  expect(lstatSync(dataPath('settings.json')).isSymbolicLink()).toBe(true)
  expect(readdirSync(dotfiles)).toEqual(['settings.json'])
  expect(() => writeFileAtomicSync(dataPath('loop'), 'x')).toThrow("Couldn't save that")
})

test('several texts change together or not at all', () => {
  const changeAll = (all: TextChange[]) => {
    const steps = changeFilesAtomic(all)
    for (const _ of all) expect(steps.next().done).toBe(false)
    return steps.next().value
  }
  const names = ['a', 'b', 'c']
  const contents = () => names.map((name) => readFileSync(dataPath(name), 'utf8'))
  const changes = names.map((name) => ({ path: dataPath(name), before: name, after: `new ${name}` }))
  for (const name of names) writeFileAtomicSync(dataPath(name), name)

  Object.assign(refusal, { code: 'EXDEV', of: 'c' })
  expect(() => changeAll(changes)).toThrow("Couldn't save that")
  expect(contents()).toEqual(names)

  refusal.of = '-'
  const outdated = { path: dataPath('c'), before: 'as it was', after: '' }
  expect(changeAll([changes[0]!, outdated])).toBe(false)
  expect(contents()).toEqual(names)

  refusal.code = 'EPERM'
  refusal.of = ''
  expect(changeAll(changes)).toBe(true)
  expect(contents()).toEqual(['new a', 'new b', 'new c'])
  expect(readdirSync(dataPath())).toEqual(names)
})
