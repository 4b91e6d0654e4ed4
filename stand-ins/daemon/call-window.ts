import { appendFileSync } from 'node:fs'
import { inStandIn, writeWhole } from './data-folder.ts'

// What the window of the call that is played would show: who takes part and who is marked as speaking. The helper that
// reads such windows (../watch-speakers.ts) finds it in a file, one event a line.

const FILE = () => inStandIn('OmbrelActiveSpeakerMonitor')
const APP = 'us.zoom.xos'

type Event = Record<string, unknown>

export function openCallWindow(others: string[], user: string, at: number): void {
  const names = [...others, `${user || 'Me'} (You)`]
  const window = { windows: 1, onScreen: 1, minimized: 0, collapsed: 0, nodes: 412, titles: ['Zoom Meeting'] }
  replace([
    { event: 'apps', running: [APP] },
    { event: 'windows', apps: { [APP]: window } },
    { event: 'participants', names, t: at },
    { event: 'speakers', names: [], t: at },
  ])
}

/** Null when nobody speaks. */
export function markSpeaker(name: string | null, at: number): void {
  add({ event: 'speakers', names: name === null ? [] : [name], t: at })
}

export function shareScreen(who: string | null): void {
  add({ event: 'sharing', on: who !== null, who: who ?? '' })
}

export function closeCallWindow(): void {
  replace([
    { event: 'apps', running: [] },
    { event: 'windows', apps: {} },
  ])
}

function add(event: Event): void {
  appendFileSync(FILE(), `${JSON.stringify(event)}\n`)
}

function replace(events: Event[]): void {
  writeWhole(FILE(), events.map((event) => `${JSON.stringify(event)}\n`).join(''))
}
