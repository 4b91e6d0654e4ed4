// The stand-in for the helper that reads the window of a call. It prints what the window of the played call shows, and then each
// change. For each line on its input, it prints all text in the window.

import { closeSync, openSync, readSync, statSync } from 'node:fs'
import { createInterface } from 'node:readline'
import { inStandIn } from './local-service/data-folder.ts'

const LOOK_MS = 100
const FILE = inStandIn('OmbrelActiveSpeakerMonitor')

interface Event {
  event: string
  names?: string[]
}

/** The latest event of each kind, which together are what the window shows now. */
const seen = new Map<string, Event>()
/** The inode of the file that was read, since each call has a new file, and how much of it was read. */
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
      // Tests can also add lines that aren't JSON.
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
