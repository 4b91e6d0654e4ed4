import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { meetingsRoot } from '../../src/main/meetings/meeting-folders.ts'
import { listMeetings } from '../../src/main/meetings/meeting-store.ts'
import { type Figure, medians } from './figure.ts'
import { makeMeetings } from './make-meetings.ts'
import type { Subject } from './subject.ts'

const MEETINGS = 2000
/** As many as the list shows and the search looks through. */
const SHOWN = 200
const ROUNDS = 11

/** The list and a search that finds nothing, beside the plain reading of the folders that they need. */
export async function measureManyMeetings(subject: Subject): Promise<Figure[]> {
  makeMeetings(subject.home, MEETINGS)
  const ask = (request: string) =>
    subject.run<number>(`
      const begin = performance.now()
      await ombrel.meetings.${request}
      return performance.now() - begin`)

  const times = await medians(ROUNDS, {
    records: async () => timeToRead((name) => name.endsWith('.json')),
    async list() {
      const begin = performance.now()
      await listMeetings(SHOWN)
      return performance.now() - begin
    },
    listInPage: () => ask(`list(${SHOWN})`),
    everything: async () => timeToRead(() => true),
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
    { name: 'The same until the page has it', value: times.listInPage, unit: 'ms' },
    {
      name: 'Search through their transcripts',
      value: times.search,
      unit: 'ms',
      yardstick: reading(times.everything),
      limit: 1.5,
    },
  ]
}

/** Goes from the newest meeting to older ones; of files that nobody wants to read it takes the size. */
function timeToRead(isWanted: (name: string) => boolean): number {
  const begin = performance.now()
  let left = SHOWN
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
