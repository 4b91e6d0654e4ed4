import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { meetingsRoot } from '../../src/main/meetings/meeting-folders.ts'
import { listMeetings } from '../../src/main/meetings/meeting-store.ts'
import { type Figure, medians } from './figure.ts'
import { makeMeetings } from './make-meetings.ts'
import type { Subject } from './subject.ts'

const MEETINGS = 2000
/** How many meetings the list shows. The search reads all of them. */
const SHOWN = 200
const ROUNDS = 11

/** Measures the list of meetings, and a search that finds nothing. Reading the same folders is the yardstick. */
export async function measureManyMeetings(subject: Subject): Promise<Figure[]> {
  makeMeetings(subject.home, MEETINGS)
  const ask = (request: string) =>
    subject.run<number>(`
      const begin = performance.now()
      await ombrel.meetings.${request}
      return performance.now() - begin`)

  const times = await medians(ROUNDS, {
    records: async () => timeToRead(SHOWN, (name) => name.endsWith('.json')),
    async list() {
      const begin = performance.now()
      await listMeetings(SHOWN)
      return performance.now() - begin
    },
    listInPage: () => ask(`list(${SHOWN})`),
    everything: async () => timeToRead(MEETINGS, () => true),
    search: () => ask(`search('nobody says this')`),
  })
  const reading = (value: number) => ({ name: 'reading the same folders', value })
  return [
    {
      name: `List of meetings, ${MEETINGS} on disk`,
      value: times.list,
      unit: 'ms',
      yardstick: reading(times.records),
      limit: 1.5,
    },
    { name: 'List of meetings until the page has it', value: times.listInPage, unit: 'ms' },
    {
      name: 'Search through their transcripts',
      value: times.search,
      unit: 'ms',
      yardstick: reading(times.everything),
      // That is a quarter of a second, which nobody notices after a pause in typing.
      limit: 2.5,
    },
  ]
}

/** Returns how long it takes to read the wanted files of the newest meetings, and to get the size of the others. */
function timeToRead(count: number, isWanted: (name: string) => boolean): number {
  const begin = performance.now()
  let left = count
  for (const day of newestIn(meetingsRoot())) {
    for (const meeting of newestIn(day).slice(0, left)) {
      for (const file of newestIn(meeting)) isWanted(file) ? readFileSync(file, 'utf8') : statSync(file)
      left--
    }
    if (left === 0) break
  }
  return performance.now() - begin
}

function newestIn(folder: string): string[] {
  const names = readdirSync(folder).sort().reverse()
  return names.map((name) => join(folder, name))
}
