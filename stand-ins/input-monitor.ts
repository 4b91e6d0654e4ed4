// The stand-in for the helper that watches the keys while the user is in another application, and pastes text there. It gets
// the keys that are pressed on the desk in the browser. Other events can be appended to a file, with one JSON object on each
// line.

import { execFile } from 'node:child_process'
import { appendFileSync, mkdirSync, statSync, watch, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { createConnection, type Socket } from 'node:net'
import { createInterface } from 'node:readline'
import { inData, inStandIn } from './local-service/data-folder.ts'

const LONGEST_TAP_MS = 500
const RETRY_MS = 1000

const say = (event: string) => console.log(JSON.stringify({ event }))

// The keys that were pressed since none was held; null if other keys or the mouse were used too, so that this isn't a tap.
let chord: Set<string> | null = new Set()
const held = new Set<string>()
let begunAt = 0

const TAPS: Record<string, string> = { Control: 'ctrl_tap', 'Control Shift': 'ctrl_shift_tap' }

function keyMoved(key: string, isDown: boolean): void {
  if (isDown && held.size === 0) {
    chord = new Set()
    begunAt = Date.now()
  }
  if (key === 'other') {
    // The keys may be released where it isn't noticed.
    held.clear()
    chord = null
  } else if (isDown) {
    held.add(key)
    chord?.add(key)
  } else if (held.delete(key) && held.size === 0 && chord && Date.now() - begunAt < LONGEST_TAP_MS) {
    const tap = TAPS[[...chord].sort().join(' ')]
    if (tap) say(tap)
  }
}

let desk: Socket | null = null

/** Connects to the desk. It is tried again and again, since the desk may open later, or never if Electron shows the windows. */
function connect(): void {
  const socket = createConnection(inData('desk', 'keyboard'))
  socket.on('connect', () => {
    desk = socket
    // Tests wait for this file before they press keys.
    writeFileSync(inStandIn('keys-heard'), '')
  })
  socket.on('error', () => {})
  socket.on('close', () => {
    desk = null
    setTimeout(connect, RETRY_MS)
  })
  createInterface(socket)
    .on('line', (line) => {
      const [key = '', move] = line.split(' ')
      if (key === 'paste') giveUp()
      else keyMoved(key, move === 'down')
    })
    // Newer versions of Node emit the socket's errors here too.
    .on('error', () => {})
}

/** Reports that the paste has failed, and ends. The application notices that, even if it isn't listening for the event. */
function giveUp(): void {
  say('paste_failed')
  process.exit()
}

function paste(): void {
  if (desk) desk.write('paste\n')
  else if (process.platform === 'darwin') pasteOnMac()
  else giveUp()
}

/** Ombrel leaves the text on the clipboard for 400 ms. After that, the user would get what they had copied before. */
const PRESSED_WITHIN_MS = 300
const DONE_WITHIN_MS = 350

/** Presses the keys through System Events. At first, macOS asks the user whether the terminal may use it, and the script waits. */
function pasteOnMac(): void {
  const script = `
    const events = Application('System Events')
    events.quitDelay()
    if (Date.now() < ${Date.now() + PRESSED_WITHIN_MS}) events.keystroke('v', { using: 'command down' })`
  const late = setTimeout(giveUp, DONE_WITHIN_MS)
  execFile('osascript', ['-l', 'JavaScript', '-e', script], (error) => {
    clearTimeout(late)
    // The user has refused, or hasn't allowed the terminal to press keys.
    if (error) say('permission_missing')
  })
}

/** Prints everything that is appended to the file from now on. */
async function followFile(path: string): Promise<void> {
  appendFileSync(path, '')
  const file = await open(path)
  let position = statSync(path).size
  let reading = Promise.resolve()
  const readOn = async () => {
    const { size } = await file.stat()
    if (size <= position) return
    const { buffer, bytesRead } = await file.read(Buffer.alloc(size - position), 0, size - position, position)
    position += bytesRead
    process.stdout.write(buffer.subarray(0, bytesRead))
  }
  watch(path, () => {
    reading = reading.then(readOn)
  })
}

mkdirSync(inStandIn('.'), { recursive: true })
connect()
void followFile(inStandIn('OmbrelInputMonitor'))
// When the application ends, the input is closed, and this program has to end too.
createInterface(process.stdin)
  .on('line', (line) => line.includes('"paste"') && paste())
  .on('close', () => process.exit())
