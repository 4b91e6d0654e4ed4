import { readdirSync, readFileSync, statSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeFileAtomic, writeJsonAtomicSync } from './atomic-write.ts'
import { dataPath } from './data-folder.ts'

// No folder refuses renames to every user on every machine.
const refusal = vi.hoisted(() => ({ code: '' }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const renameSync: typeof fs.renameSync = (from, to) => {
    if (refusal.code) throw Object.assign(new Error('refused'), refusal)
    fs.renameSync(from, to)
  }
  return { ...fs, renameSync }
})
vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  const rename: typeof fs.rename = async (from, to) => {
    if (refusal.code) throw Object.assign(new Error('refused'), refusal)
    await fs.rename(from, to)
  }
  return { ...fs, rename }
})

useFreshHome()
afterEach(() => {
  refusal.code = ''
})

const writers = {
  writeFileAtomic: (path: string, value: number) => writeFileAtomic(path, JSON.stringify(value)),
  writeJsonAtomicSync: async (path: string, value: number) => writeJsonAtomicSync(path, value),
}

for (const [name, write] of Object.entries(writers)) {
  test(`${name} replaces the file, and a failure leaves no trace`, async () => {
    const path = dataPath('new', 'folder', 'state.json')
    await write(path, 1)
    await write(path, 2)
    expect(readFileSync(path, 'utf8')).toBe('2')

    refusal.code = 'EXDEV'
    await expect(write(path, 3)).rejects.toThrow('refused')
    expect(readFileSync(path, 'utf8')).toBe('2')
    expect(readdirSync(dataPath('new', 'folder'))).toEqual(['state.json'])
  })
}

test('a folder that refuses renames is written in place, with one warning', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const code of ['EPERM', 'EACCES']) {
    refusal.code = code
    await writeFileAtomic(dataPath('text'), code)
    writeJsonAtomicSync(dataPath('json'), code, 0o600)
    expect(readFileSync(dataPath('text'), 'utf8')).toBe(code)
    expect(readFileSync(dataPath('json'), 'utf8')).toBe(`"${code}"`)
  }
  expect(readdirSync(dataPath()).sort()).toEqual(['json', 'text'])
  expect(statSync(dataPath('json')).mode & 0o777).toBe(0o600)
  expect(warn.mock.calls).toEqual([
    ['[atomicWrite] rename refused (EPERM); writing files in place from now on'],
  ])
  warn.mockRestore()
})

test('writes that overlap do not disturb each other', async () => {
  const texts = Array.from({ length: 20 }, (_, n) => String(n).repeat(50_000))
  await Promise.all(texts.map((text) => writeFileAtomic(dataPath('text'), text)))
  expect(texts).toContain(readFileSync(dataPath('text'), 'utf8'))
  expect(readdirSync(dataPath())).toEqual(['text'])
})
