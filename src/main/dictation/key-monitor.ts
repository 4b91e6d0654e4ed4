// Runs a helper program that watches the keys while the user is in other applications, and pastes texts there. The
// program writes one JSON object per line. If it crashes, hangs or writes anything else, only the keys for dictation
// stop working.

import { textIn } from '../../shared/interface-language.ts'
import { parsedJson, record } from '../../shared/untrusted.ts'
import { findHelperProgram, type HelperProcess, startHelperProgram } from '../foundation/helper-program.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { nudgePermission } from '../windows/permission-nudge.ts'

const PROGRAM = 'OmbrelInputMonitor'
const RESTART_MS = 2000
/**
 * After this many characters that are not events, the program is restarted, since reading them would slow Ombrel down.
 */
const MOST_UNREADABLE_CHARS = 16 * 1024
/** The user is warned when the program has ended this often without sending an event. */
const LOSSES_UNTIL_WARNING = 3

interface Monitor {
  process: HelperProcess
  /** The beginning of a line that has not arrived completely. */
  unread: string
  unreadableChars: number
  /**
   * The program has reported that it has no access to other applications. It then accepts the command to paste, but
   * does nothing.
   */
  lacksPermission: boolean
}

let monitor: Monitor | null = null
let restarting: NodeJS.Timeout | undefined
let losses = 0
let listener: (event: string) => void = () => {}

export function hasKeyMonitor(): boolean {
  return findHelperProgram(PROGRAM) !== undefined
}

/**
 * Starts the program, unless it is running. `onEvent` is called for each key, with "permission_missing", and with
 * "lost" when the program has ended.
 */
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
    restartSoon()
    return
  }
  const started: Monitor = { process, unread: '', unreadableChars: 0, lacksPermission: false }
  monitor = started
  process.stdout.on('data', (chunk: string) => {
    if (started === monitor) readLines(started, chunk)
  })
  const lost = () => {
    if (started === monitor) restartSoon()
  }
  process.on('error', lost)
  process.on('exit', lost)
}

export function stopKeyMonitor(): void {
  clearTimeout(restarting)
  const stopped = monitor
  monitor = null
  losses = 0
  // A program that hangs would ignore the usual signal to end.
  stopped?.process.kill('SIGKILL')
}

export function isKeyMonitorRunning(): boolean {
  return monitor !== null
}

export function lacksPastePermission(): boolean {
  return monitor?.lacksPermission ?? false
}

/** Pastes the clipboard into the active application. Returns false if the program can't do that. */
export function pasteInFront(): Promise<boolean> {
  const input = monitor?.process.stdin
  if (!input?.writable || monitor?.lacksPermission) return Promise.resolve(false)
  return new Promise((resolve) => input.write('{"cmd":"paste"}\n', (error) => resolve(!error)))
}

function restartSoon(): void {
  monitor = null
  losses += 1
  if (losses === LOSSES_UNTIL_WARNING) {
    console.warn(`[dictation] ${PROGRAM} keeps ending — hotkeys don't work`)
    nudgePermission(
      'dictation-keys',
      textIn(resolveUiLanguage(), {
        en: "The dictation keys don't work right now — the program that watches them keeps ending. Dictate from Home until Ombrel is opened again.",
        zh: '听写快捷键现在用不了——负责监听按键的程序总是中断。重新打开 Ombrel 之前，可以在首页开始听写。',
      }),
    )
  }
  restarting = setTimeout(() => startKeyMonitor(listener), RESTART_MS).unref()
  listener('lost')
}

function readLines(from: Monitor, chunk: string): void {
  const lines = (from.unread + chunk).split('\n')
  from.unread = lines.pop()!
  for (const line of lines) {
    if (from.unreadableChars > MOST_UNREADABLE_CHARS) break
    const { event } = record(parsedJson(line))
    if (typeof event === 'string' && event) handleEvent(from, event)
    else from.unreadableChars += line.length + 1
  }
  if (from.unreadableChars + from.unread.length <= MOST_UNREADABLE_CHARS) return
  from.process.kill('SIGKILL')
  if (from === monitor) restartSoon()
}

function handleEvent(from: Monitor, event: string): void {
  from.unreadableChars = 0
  from.lacksPermission = event === 'permission_missing'
  losses = 0
  listener(event)
}
