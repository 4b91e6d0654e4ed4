import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Figure, medians } from './figure.ts'
import { makeMeetings } from './make-meetings.ts'
import type { Subject } from './subject.ts'

const MEETINGS = 2000
/** As many as the list shows and the search looks through. */
const SHOWN = 200
const ROUNDS = 11

/** The list and a search that finds nothing, beside the plain reading of the folders that they need. */
export async function measureManyMeetings(subject: Subject): Promise<Figure[]> {
  const folders = makeMeetings(subject.home, MEETINGS)
    .slice(0, SHOWN)
    .map((id) => join(subject.home, '.ombrel', 'data', 'note-taking', id))
  const ask = (request: string) =>
    subject.run<number>(`
      const begin = performance.now()
      await ombrel.meetings.${request}
      return performance.now() - begin`)

  const times = await medians(ROUNDS, {
    records: async () => timeToRead(folders, (name) => name.endsWith('.json')),
    list: () => ask(`list(${SHOWN})`),
    everything: async () => timeToRead(folders, () => true),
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
    {
      name: 'Search through their transcripts',
      value: times.search,
      unit: 'ms',
      yardstick: reading(times.everything),
      limit: 1.5,
    },
  ]
}

function timeToRead(folders: string[], isWanted: (name: string) => boolean): number {
  const begin = performance.now()
  for (const folder of folders) {
    for (const name of readdirSync(folder).filter(isWanted)) readFileSync(join(folder, name), 'utf8')
  }
  return performance.now() - begin
}
