import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { list } from '../../shared/untrusted.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { dataPath } from './data-folder.ts'
import { stateFile } from './state-file.ts'

const failure = vi.hoisted(() => ({ code: '', isReading: false }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const writeFileSync: typeof fs.writeFileSync = (...args) => {
    if (failure.code) throw Object.assign(new Error('refused'), failure)
    fs.writeFileSync(...args)
  }
  const readFileSync = (...args: Parameters<typeof fs.readFileSync>) => {
    if (failure.isReading) throw Object.assign(new Error('refused'), failure)
    return fs.readFileSync(...args)
  }
  return { ...fs, writeFileSync, readFileSync }
})

useFreshHome()
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  mkdirSync(dataPath())
})
afterEach(() => {
  Object.assign(failure, { code: '', isReading: false })
  vi.restoreAllMocks()
})

const notes = stateFile(
  () => dataPath('notes.json'),
  ({ notes }) => ({ notes: list(notes).filter((note) => typeof note === 'string') }),
)

test('a change is stored before it returns, and the file is the truth', () => {
  expect(notes.read()).toEqual({ notes: [] })
  expect(notes.change((state) => state.notes.push('milk'))).toBe(1)
  expect(JSON.parse(readFileSync(dataPath('notes.json'), 'utf8'))).toEqual({ notes: ['milk'] })

  writeFileSync(dataPath('notes.json'), '{"notes": ["bread", 7]}')
  expect(notes.read()).toEqual({ notes: ['bread'] })
  const home = process.env.HOME
  process.env.HOME = dataPath('another home')
  expect(notes.read()).toEqual({ notes: [] })
  process.env.HOME = home
})

test.each(['{"notes": ["mil', '', '["milk"]'])(
  'the damaged file %j is kept beside the new one',
  (damaged) => {
    writeFileSync(dataPath('notes.json'), damaged)
    expect(notes.read()).toEqual({ notes: [] })
    expect(notes.isWhole()).toBe(false)
    expect(console.warn).toHaveBeenCalledTimes(1)
    expect(readdirSync(dataPath())).toEqual(['notes.json'])

    notes.change((state) => state.notes.push('bread'))
    expect(notes.read()).toEqual({ notes: ['bread'] })
    expect(notes.isWhole()).toBe(true)
    const kept = readdirSync(dataPath()).filter((name) => /^notes\.json\.bad-\d+$/.test(name))
    expect(kept.map((name) => readFileSync(dataPath(name), 'utf8'))).toEqual([damaged])
  },
)

test('a change that cannot be stored changes nothing and says why', () => {
  notes.write({ notes: ['milk'] })
  const sentences = {
    ENOSPC: 'the disk is full',
    EROFS: "isn't allowed to write",
    EIO: "can't be written to",
  }
  for (const [code, sentence] of Object.entries(sentences)) {
    failure.code = code
    expect(() => notes.change((state) => state.notes.push('bread'))).toThrow(sentence)
  }
  expect(notes.read()).toEqual({ notes: ['milk'] })
})

test('a file that cannot be read for a moment is not replaced with a state that lacks its content', () => {
  notes.write({ notes: ['milk'] })
  Object.assign(failure, { code: 'EMFILE', isReading: true })
  const seen = notes.read()
  expect(() => notes.change((state) => state.notes.push('bread'))).toThrow("can't be written to")
  notes.read()
  Object.assign(failure, { code: '', isReading: false })
  expect(() => notes.write({ notes: [...seen.notes, 'bread'] })).toThrow("can't be written to")
  expect(notes.read()).toEqual({ notes: ['milk'] })
  notes.change((state) => state.notes.push('bread'))
  expect(notes.read()).toEqual({ notes: ['milk', 'bread'] })
})
