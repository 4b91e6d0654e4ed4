// Writes into a file what the window of a real call would show: who takes part, who is speaking and who shares their screen. The
// file has one event on each line. The stand-in for the helper that reads such windows (../watch-speakers.ts) reads it.

import { appendFileSync, existsSync } from 'node:fs'
import { inStandIn, writeWhole } from './data-folder.ts'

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

/** Marks the person who is speaking; null if nobody is. */
export function markSpeaker(name: string | null, at: number): void {
  add({ event: 'speakers', names: name === null ? [] : [name], t: at })
}

export function shareScreen(who: string | null): void {
  add({ event: 'sharing', on: who !== null, who: who ?? '' })
}

export function closeCallWindow(): void {
  // A meeting also ends because its data folder was deleted, which this must not create again.
  if (!existsSync(FILE())) return
  replace([
    { event: 'apps', running: [] },
    { event: 'windows', apps: {} },
  ])
}

function add(event: Event): void {
  // Without a played conversation, there is no window.
  if (existsSync(FILE())) appendFileSync(FILE(), `${JSON.stringify(event)}\n`)
}

function replace(events: Event[]): void {
  writeWhole(FILE(), events.map((event) => `${JSON.stringify(event)}\n`).join(''))
}
