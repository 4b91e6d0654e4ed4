/*
 * Runs the reading and writing of memory files against a real folder. Each test puts files there,
 * raw or through `saveMemory`, and then checks both what the reading functions return and what is
 * left on disk. The clock stands still at `NOW`, so the dates of memories can be compared as exact
 * numbers, and `SEPTEMBER` serves as a date that is clearly older.
 */
import { mkdirSync, statSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { dateMemories, saveMemory } from './change-memories.ts'
import { loadEvidence, recordEvidence } from './evidence.ts'
import { listMemories, loadMemories, memoriesChangedSince, readMemory } from './memories.ts'

const NOW = Date.parse('2026-11-02T10:00:00')
const SEPTEMBER = Date.parse('2026-09-05T10:00:00')

useFreshHome()
beforeEach(() => {
  // Only `Date` is faked. Timers stay real, so code that waits for one while it reads or saves
  // still goes on.
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Rounded as in `readFile`, because a file system may return fractions of a millisecond.
 */
const fileDate = (name: string) => Math.round(statSync(dataPath('memory', `${name}.md`)).mtimeMs)

test('a file that was edited by hand is understood, and saving keeps the properties that the user added', async () => {
  const front = [
    ...[
      'description: >-',
      '  Two  words',
      '  and more',
      "source: 'it''s mine",
      'type: person',
      'status: confirmed',
      'state: active',
    ],
    ...[
      'expires: next week',
      'sensitive: perhaps',
      'mood: calm',
      '标签: 同事',
      'Met at: a fair',
      '  in Rome',
      'aliases:',
      '  - Ann',
      '  - "安"',
      '# a note',
      'tags:',
      '- x',
    ],
  ]
  writeData('memory/ann-lee.md', `---\r\n${front.join('\r\n')}\r\n---\r\nHer text\r\n\r\n--- a line\r\n`)
  const entry = readMemory('ann-lee')!
  expect(entry).toMatchObject({ description: 'Two  words and more', type: 'person', aliases: ['ann', '安'] })
  // None of these values passes its check: "confirmed" isn't "provisional", only projects have a
  // state, "next week" is no ISO date and "perhaps" is no flag. `withoutAbsent` then drops the
  // fields.
  expect(Object.keys(entry)).not.toEqual(expect.arrayContaining(['status', 'state', 'expires', 'sensitive']))
  expect(entry.body).toBe('Her text\r\n\r\n--- a line')

  const aliases = [...entry.aliases!, 'anni']
  await saveMemory({ ...entry, type: 'fact', aliases, body: 'Other text' })
  // Only the changed type and the added alias may alter the user's lines. `$&` puts the matched
  // line back, so "anni" lands below it.
  const kept = front.join('\r\n').replace('type: person', 'type: fact').replace('  - "安"', '$&\r\n  - anni')
  // The hash covers the description and the new body, so this value changes with either of them.
  const dated = `remembered: "${new Date(NOW).toISOString()} ae17cf0d"`
  expect(readData('memory/ann-lee.md')).toBe(
    `---\r\n${kept}\r\nname: "ann-lee"\r\n${dated}\r\n---\r\n\nOther text\n`,
  )
})

test('files in the folder whose names no memory can have are ignored', async () => {
  for (const file of [
    'Team Notes.md',
    'MEMORY.md',
    'PROFILE.md',
    'profile.md',
    '.hidden.md',
    'a--b.md',
    'x.txt',
  ]) {
    writeData(`memory/${file}`, 'text')
  }
  // The name would suit a memory, but `readFile` accepts only what `isFile()` confirms.
  mkdirSync(dataPath('memory/folder.md'))
  writeData('plain.md', 'Just text')
  symlinkSync(dataPath('plain.md'), dataPath('memory/plain.md'))
  // A link without a target counts as no file, because `statSync` is told not to throw.
  symlinkSync(dataPath('gone.md'), dataPath('memory/gone.md'))
  expect(await loadMemories()).toMatchObject([
    { name: 'plain', description: '', type: 'fact', body: 'Just text' },
  ])

  await saveMemory({ name: 'plain', body: 'Through the link' })
  expect(readData('plain.md')).toContain('Through the link')
})

test('a memory gets a newer date when its text was edited, not when a tool only changed the date of its file', async () => {
  await saveMemory({ name: 'x', body: 'one', date: SEPTEMBER })
  await saveMemory({ name: 'y', body: 'one', date: SEPTEMBER })
  utimesSync(dataPath('memory/x.md'), new Date(NOW), new Date(NOW))
  // This also removes the properties, so nothing in the file gives a date and the file's own date
  // counts.
  writeFileSync(dataPath('memory/y.md'), 'two')
  utimesSync(dataPath('memory/y.md'), new Date(NOW), new Date(NOW))
  expect((await loadMemories()).map(({ name, updatedAt }) => [name, updatedAt])).toEqual([
    ['y', NOW],
    ['x', SEPTEMBER],
  ])
  // Reading has also put the file's own date back, since its text was the same as before.
  expect(fileDate('x')).toBe(SEPTEMBER)
})

test('a memory keeps its date in a copy of its file, whichever version of Ombrel has written it', async () => {
  await saveMemory({ name: 'x', body: 'one', date: SEPTEMBER })
  writeData('memory/old.md', '---\nname: "old"\n---\n\ntwo\n')
  utimesSync(dataPath('memory/old.md'), new Date(SEPTEMBER), new Date(SEPTEMBER))
  await dateMemories()
  for (const name of ['x', 'old']) {
    // A copy gets a new file date, so only the date inside can survive. The hash ignores carriage
    // returns, so other line ends don't make it an edited text.
    writeData(`memory/${name}-copy.md`, readData(`memory/${name}.md`).replaceAll('\n', '\r\n'))
    expect(readMemory(`${name}-copy`)?.updatedAt).toBe(SEPTEMBER)
  }
})

test('lists what was changed since a time except by the gardener, even if the memory carries an older date', async () => {
  await saveMemory({ name: 'early', by: 'gardener' })
  vi.setSystemTime(NOW + 300_000)
  await saveMemory({ name: 'old-meeting', by: 'meeting', date: SEPTEMBER })
  await saveMemory({ name: 'tidied', by: 'gardener', date: SEPTEMBER })
  // One millisecond after the save is still the same minute. The log has only minutes, so the
  // start is rounded down to `NOW + 300_000` and the meeting's line counts despite its September
  // date.
  const changed = await memoriesChangedSince(NOW + 300_000 + 1)
  expect(changed.map(({ name }) => name)).toEqual(['old-meeting'])
})

test('the list says how often the user said a thing, if more than once', async () => {
  // Plain objects inherit a property of this name, which must not be taken for a stored count.
  await saveMemory({ name: 'constructor' })
  await saveMemory({ name: 'x' })
  recordEvidence('constructor', true)
  expect(loadEvidence().size).toBe(0)
  recordEvidence('x')
  recordEvidence('x')
  // The count starts from one for the memory itself, so two calls make 3.
  expect(JSON.parse(readData('memory/.evidence.json'))).toEqual({ x: { count: 3, lastSeenAt: NOW } })
  const listed = await listMemories()
  expect(listed.find(({ name }) => name === 'x')).toEqual({
    name: 'x',
    description: '',
    type: 'fact',
    updatedAt: NOW,
    evidence: 3,
  })
  recordEvidence('x', true)
  expect(loadEvidence().get('x')?.count).toBe(1)
})
