/*
 * Runs the tidying of memories against real files in a fresh data folder, with the clock held
 * still. Memories are saved or written by hand, `tidyMemories` runs, and the files, the index and
 * the logs are then read back. Because expiry, archive names and log stamps all come from the
 * current date, each expected value follows from the faked time. The date repair also leaves a
 * marker behind, so the order of its runs matters.
 */
import { existsSync, utimesSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { saveMemory, setMemoryAliases } from './change-memories.ts'
import { isAsLeftBy, loadMemories, memoriesChanged, readMemory } from './memories.ts'
import { saveOrMergeMemory } from './save-or-merge.ts'
import { updateMemoryBody } from './typed-memories.ts'
import { tidyMemories } from './upkeep.ts'

useFreshHome()
beforeEach(() => {
  // Only `Date` is faked; real timers keep running for the asynchronous work under test.
  vi.useFakeTimers({ now: new Date('2026-11-02T10:00:00'), toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
})

// Expiry is a strict comparison with today, 2026-11-02: `trip` ended the day before and goes,
// while `fair` ends today and stays. `ann-lee` is long past its date but has a protected type.
test('expired memories are moved to the archive, except those about people', async () => {
  await saveMemory({ name: 'trip', type: 'event', body: 'To Rome', expires: '2026-11-01' })
  await saveMemory({ name: 'fair', type: 'event', expires: '2026-11-02' })
  await saveMemory({ name: 'ann-lee', type: 'person', expires: '2026-01-01' })
  await tidyMemories()
  expect((await loadMemories()).map(({ name }) => name).sort()).toEqual(['ann-lee', 'fair'])
  expect(readData('memory/.archive/trip.md')).toContain('To Rome')
  expect(readData('memory/MEMORY.md')).not.toContain('trip')
  expect(readData('memory/.history/CHANGES.md')).toContain('- 2026-11-02 10:00 archive trip (expiry)\n')
  expect(readData('eval/memory.jsonl')).toContain('"kind":"archived","names":["trip"]')

  // The archive already holds a `trip.md`, so the second one gets the time as a suffix. The clock
  // stands still, which makes that name predictable here.
  await saveMemory({ name: 'trip', type: 'event', body: 'To Oslo', expires: '2026-11-01', by: 'user' })
  await tidyMemories()
  expect(readData('memory/.archive/trip.md')).toContain('To Rome')
  expect(readData(`memory/.archive/trip-${Date.now()}.md`)).toContain('To Oslo')
})

test.each<[string, () => Promise<unknown>]>([
  ['on the page of memories', () => updateMemoryBody('trip', 'To Rome. Ask Bo for his maps.', 'To Rome')],
  [
    'in the file',
    async () =>
      writeData('memory/trip.md', readData('memory/trip.md').replace('To Rome', '$&. Ask Bo for his maps.')),
  ],
  [
    'as something to remember',
    () =>
      saveOrMergeMemory({
        ...{ name: 'trip', body: 'To Rome. Ask Bo for his maps.', by: 'user' },
        ...{ decide: false, description: 'Trip' },
      }),
  ],
])('what the user has written into a dated memory %s stays after that day', async (_, write) => {
  const trip = { name: 'trip', type: 'event', description: 'Trip', body: 'To Rome', expires: '2026-11-02' }
  await saveMemory({ ...trip, by: 'calendar' })
  await write()
  await setMemoryAliases('trip', ['rome'])
  // Months count from zero, so 10 is November. The memory would have expired on the 3rd; the
  // second night shows that the first left no end date behind.
  for (const day of [3, 4]) {
    vi.setSystemTime(new Date(2026, 10, day, 3))
    await tidyMemories()
    expect(readMemory('trip')).toMatchObject({ body: 'To Rome. Ask Bo for his maps.', aliases: ['rome'] })
  }
  expect(isAsLeftBy(['calendar', 'gardener'], readMemory('trip')!)).toBe(false)
})

test('wrong dates from the tidying at night are repaired once', async () => {
  // Only `night` meets every condition: a logged change, more than ten minutes before the file's
  // date, and a date between 3:00 and 6:30. These strings are read as local time but compared in
  // UTC below, so the two must agree.
  const touched = {
    night: '2026-10-20T03:24',
    day: '2026-10-20T12:00',
    soon: '2026-09-25T14:34',
    unknown: '2026-10-20T03:24',
  }
  const lines = ['night', 'day', 'soon'].map((name) => `- 2026-09-25 14:25 update ${name} (chat)\n`)
  // With no memories the repair returns before writing its marker, so an empty folder doesn't use
  // up the only run.
  await tidyMemories()
  expect(existsSync(dataPath('memory/.history/date-repair.json'))).toBe(false)

  writeData('memory/.history/CHANGES.md', lines.join(''))
  const touch = (name: string, time: string) =>
    utimesSync(dataPath(`memory/${name}.md`), new Date(time), new Date(time))
  for (const [name, time] of Object.entries(touched)) {
    writeData(`memory/${name}.md`, name)
    // Writing the file sets its date to the present, so the date must be put back afterwards.
    touch(name, time)
  }
  await loadMemories()
  const changes = vi.fn()
  const stop = memoriesChanged.on(changes)
  await tidyMemories()
  stop()
  expect(changes).toHaveBeenCalledTimes(1)
  const dates = Object.keys(touched).map((name) =>
    new Date(readMemory(name)!.updatedAt).toISOString().slice(0, 16),
  )
  expect(dates).toEqual(['2026-09-25T14:25', touched.day, touched.soon, touched.unknown])
  expect(JSON.parse(readData('memory/.history/date-repair.json'))).toEqual({
    at: Date.now(),
    repaired: [{ name: 'night', from: Date.parse(touched.night), to: Date.parse('2026-09-25T14:25Z') }],
  })
  expect(readData('memory/MEMORY.md')).toContain('- night [fact, 2026-09-25]')

  // The marker exists now, so the same night date stays, although the log still holds the earlier
  // change.
  writeData('memory/night.md', 'edited')
  touch('night', touched.night)
  await tidyMemories()
  expect(readMemory('night')?.updatedAt).toBe(Date.parse(touched.night))
})
