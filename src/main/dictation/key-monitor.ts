// A small program that watches the keys while the user is in other applications, and pastes there. It says one JSON
// object a line. Whatever it does (ending, hanging, talking nonsense) costs the shortcuts at most.

import { parsedJson, record } from '../../shared/untrusted.ts'
import { findHelperProgram, type HelperProcess, startHelperProgram } from '../foundation/helper-program.ts'
import { nudgePermission } from '../windows/permission-nudge.ts'

const PROGRAM = 'OmbrelInputMonitor'
const RESTART_MS = 2000
/** So much nonsense in a row, and it is started again: reading on would take the time of everybody else. */
const MOST_NONSENSE = 16 * 1024
/** So often in a row it may end without having said anything, before the user hears of it. */
const LOSSES_UNTIL_TOLD = 3

interface Monitor {
  process: HelperProcess
  /** The beginning of a line whose end is still to come. */
  unread: string
  nonsense: number
  /** Its last word was that it may not touch other applications: it takes the order to paste and does nothing. */
  lacksPermission: boolean
}

let monitor: Monitor | null = null
let restarting: NodeJS.Timeout | undefined
let losses = 0
let listener: (event: string) => void = () => {}

export function hasKeyMonitor(): boolean {
  return findHelperProgram(PROGRAM) !== undefined
}

/** `onEvent` hears of each key, of a missing permission, and as "lost" of an end. A program that runs goes on running. */
export function startKeyMonitor(onEvent: (event: string) => void): void {
  listener = onEvent
  if (monitor) return
  clearTimeout(restarting)
  const program = findHelperProgram(PROGRAM)
  if (!program) {
    console.warn(`[dictation] ${PROGRAM} binary not found — hotkeys disabled`)
    return
  }
  const process = startHelperProgram(program)
  if (!process) {
    startAgainSoon()
    return
  }
  const started: Monitor = { process, unread: '', nonsense: 0, lacksPermission: false }
  monitor = started
  process.stdout.on('data', (chunk: string) => {
    if (started === monitor) read(started, chunk)
  })
  const lost = () => {
    if (started === monitor) startAgainSoon()
  }
  process.on('error', lost)
  process.on('exit', lost)
}

export function stopKeyMonitor(): void {
  clearTimeout(restarting)
  const stopped = monitor
  monitor = null
  losses = 0
  // One that hangs would outlive a polite request.
  stopped?.process.kill('SIGKILL')
}

export function isKeyMonitorRunning(): boolean {
  return monitor !== null
}

export function lacksPastePermission(): boolean {
  return monitor?.lacksPermission ?? false
}

/** Has what is on the clipboard pasted into the application in front. False when nobody takes the order. */
export function pasteInFront(): Promise<boolean> {
  const input = monitor?.process.stdin
  if (!input?.writable || monitor?.lacksPermission) return Promise.resolve(false)
  return new Promise((resolve) => input.write('{"cmd":"paste"}\n', (error) => resolve(!error)))
}

function startAgainSoon(): void {
  monitor = null
  losses += 1
  if (losses === LOSSES_UNTIL_TOLD) {
    console.warn(`[dictation] ${PROGRAM} keeps ending — hotkeys don't work`)
    nudgePermission(
      'dictation-keys',
      "The dictation keys don't work right now — the program that watches them keeps ending. Dictate from Home until Ombrel is opened again.",
    )
  }
  restarting = setTimeout(() => startKeyMonitor(listener), RESTART_MS).unref()
  listener('lost')
}

function read(from: Monitor, chunk: string): void {
  const lines = (from.unread + chunk).split('\n')
  from.unread = lines.pop()!
  for (const line of lines) {
    if (from.nonsense > MOST_NONSENSE) break
    const { event } = record(parsedJson(line))
    if (typeof event === 'string' && event) hear(from, event)
    else from.nonsense += line.length + 1
  }
  if (from.nonsense + from.unread.length <= MOST_NONSENSE) return
  from.process.kill('SIGKILL')
  if (from === monitor) startAgainSoon()
}

function hear(from: Monitor, event: string): void {
  from.nonsense = 0
  from.lacksPermission = event === 'permission_missing'
  losses = 0
  listener(event)
}
