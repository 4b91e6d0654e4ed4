import { readdirSync, readFileSync, statSync, utimesSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import {
  confirmMemories,
  deleteMemory,
  pauseProject,
  restoreMemory,
  saveMemory,
  setMemoryAliases,
} from './change-memories.ts'
import { lastForgottenAt } from './forgotten.ts'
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

test('a memory is stored as a Markdown file with its properties', async () => {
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
remembered: "${new Date(NOW).toISOString()} b25a323f"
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

test('any text can become the name of a memory, but never the name of another file in the folder', async () => {
  const long = `${'x'.repeat(79)} y`
  for (const name of ['Memory', 'profile', 'constructor', "Ann’s__plan: 'B'--", long])
    await saveMemory({ name })
  expect(await names()).toEqual(['anns-plan-b', 'constructor', 'memory-note', 'profile-note', 'x'.repeat(79)])
  await expect(saveMemory({ name: '"?"' })).rejects.toThrow('Unusable memory name: "\\"?\\""')
})

test('names in Chinese or with accents that differ give different memories', async () => {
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

test('a change keeps most fields that it does not mention, and up to ten earlier versions', async () => {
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

test('the latest version is kept even after the clock was set back', async () => {
  for (let day = 0; day <= 11; day++) await saveMemory({ name: 'x', body: `${day}` })
  vi.setSystemTime(SEPTEMBER)
  await saveMemory({ name: 'x', body: 'now' })
  const versions = versionsOf('x').map((file) => readData(`memory/.history/x/${file}`))
  expect(versions).toHaveLength(10)
  expect(versions[0]).toContain('\n\n11\n')
})

test.each([
  ['a new memory', undefined, undefined, NOW],
  ['a new memory that should keep a date it never had', undefined, 'keep', NOW],
  ['a memory that is changed now', SEPTEMBER, undefined, NOW],
  ['a memory that is changed and keeps its date', SEPTEMBER, 'keep', SEPTEMBER],
  ['a new memory from an earlier meeting', undefined, OCTOBER, OCTOBER],
  ['a memory that a later meeting changes', SEPTEMBER, OCTOBER, OCTOBER],
  ['a memory that a meeting from before its date changes', OCTOBER, SEPTEMBER, OCTOBER],
  ['a memory that is changed with a date in the future', OCTOBER, NOW + 86_400_000, NOW],
  ['a memory that is changed with an invalid date', OCTOBER, Number.NaN, NOW],
] as const)('the date of %s', async (_, before, date, after) => {
  if (before) await saveMemory({ name: 'x', date: before })
  const saved = await saveMemory({ name: 'x', date })
  expect([saved?.updatedAt, fileDate('x'), readMemory('x')?.updatedAt]).toEqual([after, after, after])
})

test('saving does not overwrite a memory whose file cannot be read at the moment', async () => {
  writeData('memory/x.md', 'precious')
  vi.mocked(readFileSync).mockImplementationOnce(() => {
    throw Object.assign(new Error('too many open files'), { code: 'EMFILE' })
  })
  await expect(saveMemory({ name: 'x', body: 'less' })).rejects.toThrow('too many open files')
  expect(readMemory('x')?.body).toBe('precious')
})

test('when several changes come at once, each builds on the one before', async () => {
  await Promise.all(
    ['one', 'two', 'three'].map((body) =>
      saveMemory({ name: 'x', body, aliases: body === 'one' ? ['a'] : undefined }),
    ),
  )
  expect(readMemory('x')).toMatchObject({ body: 'three', aliases: ['a'] })
  expect(versionsOf('x')).toHaveLength(2)
  expect(readData('memory/MEMORY.md')).toContain('- x [')
})

test('setting aliases, pausing a project or a confirmation leaves the rest of a memory and its date alone', async () => {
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
  await pauseProject('launch')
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
    ...{ aliases: ['start'], topic: 'work', people: ['Ann'], state: 'paused' },
  })
  expect(readData('memory/MEMORY.md')).toContain('- launch [project, paused, 2026-09-05] — d\n')
})

test('the texts about the user count as outdated once anybody has corrected a memory', async () => {
  const pilot = { name: 'pilot', type: 'project', source: 'pages' }
  await saveMemory({ ...pilot, body: 'Sixty sensors', by: 'gardener' })
  await saveMemory({ ...pilot, body: '60 sensors', by: 'calendar' })
  expect(lastForgottenAt()).toBe(0)
  await saveMemory({ ...pilot, body: 'Forty sensors', by: 'chat' })
  expect(lastForgottenAt()).toBeGreaterThan(0)
})

test('the last version of a deleted memory is kept', async () => {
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

test('a deleted memory can be restored exactly, unless there is a new one with its name', async () => {
  const page = '---\ndescription: "Tea"\nmood: "calm"\n---\n\nOolong\n'
  writeData('memory/tea.md', page)
  utimesSync(dataPath('memory', 'tea.md'), SEPTEMBER / 1000, SEPTEMBER / 1000)
  const deleted = (await deleteMemory('tea', 'user'))!
  await restoreMemory(deleted)
  expect(readData('memory/tea.md')).toBe(page)
  expect(readMemory('tea')?.updatedAt).toBe(SEPTEMBER)
  // Restoring also lets Ombrel change the memory by itself again.
  expect(await saveMemory({ name: 'tea', body: 'Green', by: 'chat' })).not.toBeNull()
  await expect(restoreMemory(deleted)).rejects.toThrow('changed since')
  expect(readMemory('tea')?.body).toBe('Green')
})

test('only the user can delete a memory whose last version cannot be kept', async () => {
  writeData('memory/x.md', 'precious')
  writeData('memory/.history', 'no folder')
  await expect(deleteMemory('x', 'gardener')).rejects.toThrow("wasn't deleted")
  expect(readMemory('x')?.body).toBe('precious')
  await deleteMemory('x', 'user')
  expect(readMemory('x')).toBeNull()
})
