// The helper that reads in the meeting applications' windows who speaks. It prints a line whenever something changes
// there, and runs until it is ended. One that dies, hangs or talks nonsense is replaced.

import { parsedJson, record, texts } from '../../../shared/untrusted.ts'
import { findHelperProgram, type HelperProcess, startHelperProgram } from '../../foundation/helper-program.ts'
import { markUnseen, takeReport } from './shown-speakers.ts'

const HELPER = 'OmbrelActiveSpeakerMonitor'
const RESTART_MS = 2000
/** Nothing may change for long, so a helper that is quiet is asked for a sign of life. */
const QUIET_MS = 20_000
const DUMP_WAIT_MS = 10_000
/** What a whole window holds comes in one line. */
const MAX_LINE_CHARS = 16 * 1024 * 1024
const MAX_NONSENSE_LINES = 200
/** The next helper may work. */
const FAILING_AFTER_MS = 5000

interface Monitor {
  process: HelperProcess
  /** When it last reported anything, or began. */
  heardAt: number
  /** When it was asked for a sign of life that has not come. */
  askedAt: number | null
  line: string
  /** Lines since then that were no reports. */
  nonsense: number
}

let monitor: Monitor | null = null
let lostAt = Number.NEGATIVE_INFINITY
/** Since when no helper has reported anything, once one was lost. */
let brokenSince: number | null = null
let isMissingSaid = false
let isQuitting = false
let dumpWaiters: ((lines: string[]) => void)[] = []

export function isMonitorRunning(): boolean {
  return monitor !== null
}

/** The helper works, or was lost a moment ago and may be back in the next. */
export function isMonitorUsable(): boolean {
  return (monitor !== null || brokenSince !== null) && !isMonitorFailing()
}

/** A helper was lost, and the next one doesn't work either. */
export function isMonitorFailing(): boolean {
  return brokenSince !== null && Date.now() - brokenSince > FAILING_AFTER_MS
}

export function monitorPath(): string | undefined {
  return findHelperProgram(HELPER)
}

/** Starts the helper when it doesn't run, and looks after it when it does. Whoever needs it calls this again and again. */
export function keepMonitorRunning(): void {
  if (monitor) checkOn(monitor)
  // Either way, for the clock may have been set back.
  else if (Math.abs(Date.now() - lostAt) >= RESTART_MS) startMonitor()
}

export function startMonitor(): void {
  if (isQuitting) return
  const program = monitorPath()
  if (!program) {
    if (!isMissingSaid) console.error(`[activeSpeaker] ${HELPER} not found — speaker tags off`)
    isMissingSaid = true
    return
  }
  const process = startHelperProgram(program)
  if (!process) {
    brokenSince ??= Date.now()
    lostAt = Date.now()
    return
  }
  const started: Monitor = { process, heardAt: Date.now(), askedAt: null, line: '', nonsense: 0 }
  monitor = started
  console.log(`[activeSpeaker] helper started (pid ${process.pid ?? '?'}) ${program}`)
  process.stdout.on('data', (chunk: string) => {
    if (started === monitor) read(started, chunk)
  })
  process.on('error', (error) => lose(started, `error: ${error.message}`))
  process.on('exit', (code, signal) => lose(started, `exit code=${code ?? '-'} signal=${signal ?? '-'}`))
  // It may have nothing to report for long, and the user is told meanwhile that names are missing.
  if (brokenSince !== null) void requestDump()
}

function checkOn(running: Monitor): void {
  const now = Date.now()
  if (running.askedAt !== null) {
    if (now - running.askedAt > DUMP_WAIT_MS) lose(running, 'it does not answer', running.heardAt)
  } else if (now - running.heardAt > QUIET_MS) {
    running.askedAt = now
    void requestDump()
  }
}

/** Since `unseenFrom` nobody has looked at the windows. */
function lose(lost: Monitor, why: string, unseenFrom = Date.now()): void {
  if (lost !== monitor) return
  console.warn(`[activeSpeaker] helper stopped (${why})`)
  brokenSince ??= unseenFrom
  lostAt = Date.now()
  markUnseen(unseenFrom)
  end(lost)
}

/** Ends the helper. The next one begins without a memory of its own. */
export function stopMonitor(): void {
  brokenSince = null
  lostAt = Number.NEGATIVE_INFINITY
  isMissingSaid = false
  if (monitor) end(monitor)
}

export function stopActiveSpeakerMonitor(): void {
  isQuitting = true
  stopMonitor()
}

function end(ended: Monitor): void {
  monitor = null
  // One that hangs may not listen to a friendlier signal.
  ended.process.kill('SIGKILL')
}

function read(running: Monitor, chunk: string): void {
  const [rest = '', ...lines] = chunk.split('\n')
  running.line += rest
  for (const next of lines) {
    if (take(running.line)) {
      Object.assign(running, { heardAt: Date.now(), askedAt: null, nonsense: 0 })
      brokenSince = null
    } else if (++running.nonsense > MAX_NONSENSE_LINES) break
    running.line = next
  }
  if (running.nonsense > MAX_NONSENSE_LINES || running.line.length > MAX_LINE_CHARS)
    lose(running, 'it talks nonsense', running.heardAt)
}

function take(line: string): boolean {
  const report = record(parsedJson(line))
  if (report.event !== 'dump') return takeReport(report)
  const waiters = dumpWaiters
  dumpWaiters = []
  for (const answer of waiters) answer(texts(report.lines))
  return true
}

/** What the windows of the meeting applications hold, an element a line; null when the helper doesn't answer. */
export async function requestDump(): Promise<string[] | null> {
  if (!monitor) return null
  const { promise, resolve } = Promise.withResolvers<string[] | null>()
  dumpWaiters.push(resolve)
  monitor.process.stdin.write('{"cmd":"dump"}\n')
  const limit = setTimeout(() => {
    dumpWaiters = dumpWaiters.filter((waiter) => waiter !== resolve)
    resolve(null)
  }, DUMP_WAIT_MS)
  const lines = await promise
  clearTimeout(limit)
  return lines
}
