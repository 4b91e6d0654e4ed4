import { readdirSync, readFileSync, statSync, utimesSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import {
  confirmMemories,
  deleteMemory,
  restoreMemory,
  saveMemory,
  setMemoryAliases,
  setProjectState,
} from './change-memories.ts'
import { loadMemories, memoriesChanged, readMemory } from './memories.ts'

vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  return { ...fs, readFileSync: vi.fn(fs.readFileSync) }
})

const NOW = Date.parse('2026-11-02T10:00:00')
const OCTOBER = Date.parse('2026-10-05T10:00:00')
const SEPTEMBER = Date.parse('2026-09-05T10:00:00')

useFreshHome()
beforeEach(() => {
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
})

const fileDate = (name: string) => Math.round(statSync(dataPath('memory', `${name}.md`)).mtimeMs)
const versionsOf = (name: string) => readdirSync(dataPath('memory/.history', name))
const names = async () => (await loadMemories()).map(({ name }) => name).sort()

test('a memory is kept in a file that the user can read', async () => {
  await saveMemory({
    name: ' Likes Oolong_Tea ',
    description: 'Prefers "oolong"\nat noon — 乌龙茶',
    type: 'preference',
    body: '\nNo sugar.\n',
    source: 'chat',
    expires: '2027-01-31',
    aliases: ['Tea', '乌龙茶'],
    status: 'provisional',
    topic: 'Life',
    people: 'Ann Lee',
    sensitive: false,
  })
  expect(readData('memory/likes-oolong-tea.md')).toBe(`---
name: "likes-oolong-tea"
description: "Prefers \\"oolong\\" at noon — 乌龙茶"
type: preference
source: "chat"
expires: 2027-01-31
aliases: ["tea","乌龙茶"]
status: provisional
topic: life
people: ["Ann Lee"]
---

No sugar.
`)
  expect(readData('memory/MEMORY.md')).toBe(
    '# Memory index\n\n- likes-oolong-tea [preference, unconfirmed, 2026-11-02] — Prefers "oolong" at noon — 乌龙茶\n',
  )
  expect(readMemory('Likes oolong tea')).toEqual({
    name: 'likes-oolong-tea',
    description: 'Prefers "oolong" at noon — 乌龙茶',
    type: 'preference',
    updatedAt: NOW,
    source: 'chat',
    expires: '2027-01-31',
    aliases: ['tea', '乌龙茶'],
    status: 'provisional',
    topic: 'life',
    people: ['Ann Lee'],
    body: 'No sugar.',
  })
})

test('names are made of any text, never those of the files beside the memories', async () => {
  const long = `${'x'.repeat(79)} y`
  for (const name of ['Memory', 'profile', 'constructor', "Ann’s__plan: 'B'--", long])
    await saveMemory({ name })
  expect(await names()).toEqual(['anns-plan-b', 'constructor', 'memory-note', 'profile-note', 'x'.repeat(79)])
  await expect(saveMemory({ name: '"?"' })).rejects.toThrow('Unusable memory name: "\\"?\\""')
})

test('texts that differ only in letters that no name can have are different memories', async () => {
  const texts = [
    '王伟 birthday',
    '李娜 birthday',
    '喜欢榴莲',
    '不喜欢榴莲',
    'José',
    'Josè',
    `${'x'.repeat(90)}王`,
  ]
  for (const text of texts) await saveMemory({ name: text, body: text })
  expect(texts.map((text) => readMemory(text)?.body)).toEqual(texts)
  expect(readMemory(' 王伟__Birthday')?.name).toBe('birthday-d1b4ac01')
  expect(readMemory('Jose\u0301')?.body).toBe('José')
  for (const name of await names()) {
    expect(name).toMatch(/^(?:birthday|note|jos|x{71})-[0-9a-f]{8}$/)
    expect(readMemory(name)?.name).toBe(name)
  }
})

test('a change keeps what it does not name, and earlier versions of what was said', async () => {
  const project = { name: 'q3-launch', type: 'project', description: 'Q3 launch', body: 'May' }
  await saveMemory({
    ...project,
    state: 'paused',
    topic: 'work',
    source: 'chat',
    status: 'provisional',
    expires: '2027-01-01',
  })
  await saveMemory({ ...project, aliases: 'pricing', topic: 'nonsense', by: 'meeting' })
  expect(readMemory('q3-launch')).toMatchObject({
    state: 'paused',
    topic: 'work',
    source: 'chat',
    status: 'provisional',
    aliases: ['pricing'],
  })
  expect(readMemory('q3-launch')?.expires).toBeUndefined()

  for (let day = 1; day <= 11; day++)
    await saveMemory({ ...project, body: `May ${day}`, by: 'user', status: null })
  expect(readMemory('q3-launch')?.status).toBeUndefined()
  const versions = versionsOf('q3-launch')
  expect(versions).toHaveLength(10)
  expect(versions[0]).toBe('2026-11-02T10-00-00-001.md')
  expect(readData(`memory/.history/q3-launch/${versions.at(-1)}`)).toContain('May 10')

  await saveMemory({ name: 'q3-launch', type: 'fact' })
  expect(readMemory('q3-launch')?.state).toBeUndefined()
  const log = readData('memory/.history/CHANGES.md').split('\n')
  expect(log[0]).toMatch(/^- 2026-11-0\d \d\d:00 add q3-launch \(chat\)$/)
  expect(log.filter((line) => line.includes(' update '))).toHaveLength(12)
})

test('after the clock was set back, the last version is still kept', async () => {
  for (let day = 0; day <= 11; day++) await saveMemory({ name: 'x', body: `${day}` })
  vi.setSystemTime(SEPTEMBER)
  await saveMemory({ name: 'x', body: 'now' })
  const versions = versionsOf('x').map((file) => readData(`memory/.history/x/${file}`))
  expect(versions).toHaveLength(10)
  expect(versions[0]).toContain('\n\n11\n')
})

test.each([
  ['a new memory', undefined, undefined, NOW],
  ['a new memory that is to keep its date', undefined, 'keep', NOW],
  ['news', SEPTEMBER, undefined, NOW],
  ['tidying', SEPTEMBER, 'keep', SEPTEMBER],
  ['an earlier meeting', undefined, OCTOBER, OCTOBER],
  ['a later meeting', SEPTEMBER, OCTOBER, OCTOBER],
  ['a meeting before the last news', OCTOBER, SEPTEMBER, OCTOBER],
  ['tomorrow', OCTOBER, NOW + 86_400_000, NOW],
  ['no date', OCTOBER, Number.NaN, NOW],
] as const)('the date of %s', async (_, before, date, after) => {
  if (before) await saveMemory({ name: 'x', date: before })
  const saved = await saveMemory({ name: 'x', date })
  expect([saved?.updatedAt, fileDate('x'), readMemory('x')?.updatedAt]).toEqual([after, after, after])
})

test('a memory that can not be read now is not overwritten', async () => {
  writeData('memory/x.md', 'precious')
  vi.mocked(readFileSync).mockImplementationOnce(() => {
    throw Object.assign(new Error('too many open files'), { code: 'EMFILE' })
  })
  await expect(saveMemory({ name: 'x', body: 'less' })).rejects.toThrow('too many open files')
  expect(readMemory('x')?.body).toBe('precious')
})

test('of two changes at once the second knows the first', async () => {
  await Promise.all(
    ['one', 'two', 'three'].map((body) =>
      saveMemory({ name: 'x', body, aliases: body === 'one' ? ['a'] : undefined }),
    ),
  )
  expect(readMemory('x')).toMatchObject({ body: 'three', aliases: ['a'] })
  expect(versionsOf('x')).toHaveLength(2)
  expect(readData('memory/MEMORY.md')).toContain('- x [')
})

test('tidying changes only what it is for', async () => {
  const entry = {
    name: 'launch',
    type: 'project',
    description: 'd',
    body: 'b',
    expires: '2027-01-01',
    date: SEPTEMBER,
  }
  await saveMemory({ ...entry, status: 'provisional', topic: 'work' })
  await setMemoryAliases('launch', ['start'], { topic: 'life', people: ['Ann'] })
  expect(await setProjectState('launch', 'active')).toBe(false)
  expect(await setProjectState('launch', 'done')).toBe(true)
  expect(await confirmMemories(['launch', 'missing', 'launch'])).toBe(1)
  expect(readMemory('launch')).toEqual({
    ...{
      name: 'launch',
      type: 'project',
      description: 'd',
      body: 'b',
      expires: '2027-01-01',
      updatedAt: SEPTEMBER,
    },
    ...{ aliases: ['start'], topic: 'work', people: ['Ann'], state: 'done' },
  })
  expect(readData('memory/MEMORY.md')).toContain('- launch [project, done, 2026-09-05] — d\n')
})

test('a deleted memory leaves its last version', async () => {
  const changes = vi.fn()
  await saveMemory({ name: 'x', body: 'gone' })
  const stop = memoriesChanged.on(changes)
  await deleteMemory('X', 'gardener')
  await deleteMemory('missing', 'user')
  stop()
  expect(changes).toHaveBeenCalledTimes(1)
  expect(readMemory('x')).toBeNull()
  expect(readData(`memory/.history/x/${versionsOf('x')[0]}`)).toContain('gone')
  expect(readData('memory/MEMORY.md')).toBe('# Memory index\n\n(no memories yet)\n')
})

test('what was deleted comes back as it was, unless something new stands in its place', async () => {
  const page = '---\ndescription: "Tea"\nmood: "calm"\n---\n\nOolong\n'
  writeData('memory/tea.md', page)
  utimesSync(dataPath('memory', 'tea.md'), SEPTEMBER / 1000, SEPTEMBER / 1000)
  const deleted = (await deleteMemory('tea', 'user'))!
  await restoreMemory(deleted)
  expect(readData('memory/tea.md')).toBe(page)
  expect(readMemory('tea')?.updatedAt).toBe(SEPTEMBER)
  // Ombrel may add to it by itself again.
  expect(await saveMemory({ name: 'tea', body: 'Green', by: 'chat' })).not.toBeNull()
  await expect(restoreMemory(deleted)).rejects.toThrow('changed since')
  expect(readMemory('tea')?.body).toBe('Green')
})

test('only the user deletes a memory whose last version can not be kept', async () => {
  writeData('memory/x.md', 'precious')
  writeData('memory/.history', 'no folder')
  await expect(deleteMemory('x', 'gardener')).rejects.toThrow("wasn't deleted")
  expect(readMemory('x')?.body).toBe('precious')
  await deleteMemory('x', 'user')
  expect(readMemory('x')).toBeNull()
})
