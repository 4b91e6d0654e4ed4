// Prints what the window of the call shows that is being played, and then whatever changes there. Asked for a dump, it
// reads the window out.

import { closeSync, openSync, readSync, statSync } from 'node:fs'
import { createInterface } from 'node:readline'
import { inStandIn } from './daemon/data-folder.ts'

const LOOK_MS = 100
const FILE = inStandIn('OmbrelActiveSpeakerMonitor')

interface Event {
  event: string
  names?: string[]
}

/** The latest event of each kind: what the window shows now. */
const seen = new Map<string, Event>()
/** Which file was read, for each call has its own, and how far. */
let file = 0
let read = 0
let half = ''

look(false)
for (const event of seen.values()) print(event)
setInterval(look, LOOK_MS, true)
createInterface({ input: process.stdin })
  .on('line', () => print({ event: 'dump', lines: readOut() }))
  .on('close', () => process.exit())

function look(isNews: boolean): void {
  for (const line of newLines()) {
    try {
      const event = JSON.parse(line)
      seen.set(event.event, event)
      if (isNews) print(event)
    } catch {
      // A test lets it talk nonsense.
      if (isNews) console.log(line)
    }
  }
}

function newLines(): string[] {
  const found = statSync(FILE, { throwIfNoEntry: false })
  if (!found) return []
  if (found.ino !== file || found.size < read) {
    file = found.ino
    read = 0
    half = ''
    seen.clear()
  }
  if (found.size === read) return []
  const content = Buffer.alloc(found.size - read)
  const opened = openSync(FILE, 'r')
  readSync(opened, content, 0, content.length, read)
  closeSync(opened)
  read = found.size
  const lines = (half + content).split('\n')
  half = lines.pop() ?? ''
  return lines
}

function readOut(): string[] {
  const people = seen.get('participants')?.names ?? []
  const speaking = seen.get('speakers')?.names ?? []
  if (people.length === 0) return []
  return [
    '=== us.zoom.xos: Zoom Meeting',
    ...people.map((name) => {
      const isSpeaking = speaking.some((speaker) => name.startsWith(speaker))
      return `[AXButton] ${name}, computer audio unmuted, video on${isSpeaking ? ', active speaker' : ''}`
    }),
    '[AXTextArea] Type a message to everyone',
    '[AXStaticText] I will be two minutes late, please start without me.',
  ]
}

function print(event: object): void {
  console.log(JSON.stringify(event))
}
