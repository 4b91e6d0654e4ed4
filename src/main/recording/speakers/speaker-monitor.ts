// Runs the helper program that reads in the windows of the meeting applications who is speaking. The program prints a
// line whenever something changes there. When it ends, hangs or prints nonsense, it is started again.

import { parsedJson, record, texts } from '../../../shared/untrusted.ts'
import { findHelperProgram, type HelperProcess, startHelperProgram } from '../../foundation/helper-program.ts'
import { isWithin } from '../../foundation/is-within.ts'
import { handleReport, markUnwatched } from './meeting-apps.ts'

const HELPER = 'OmbrelActiveSpeakerMonitor'
const RESTART_MS = 2000
/**
 * The helper is silent while nothing changes. After this long it is asked for a dump, to see whether it still answers.
 */
const QUIET_MS = 20_000
const DUMP_WAIT_MS = 10_000
/** The helper prints everything that a window holds in one line. */
const MAX_LINE_CHARS = 16 * 1024 * 1024
const MAX_NONSENSE_LINES = 200
/** A helper that was lost is reported as failing only after this long, since the next one may work. */
const FAILING_AFTER_MS = 5000

interface Monitor {
  process: HelperProcess
  /** When the helper last reported anything, or was started. */
  heardAt: number
  /** When the helper was asked for a sign of life, while that is still open. */
  askedAt: number | null
  line: string
  /** How many lines in a row weren't reports. */
  nonsense: number
}

let monitor: Monitor | null = null
let lostAt = Number.NEGATIVE_INFINITY
/** Since when no helper has reported anything; null while one works or none was lost. */
let brokenSince: number | null = null
let isMissingLogged = false
let isQuitting = false
let dumpWaiters: ((lines: string[]) => void)[] = []

export function isMonitorRunning(): boolean {
  return monitor !== null
}

/** Whether the helper works, or was lost just now and may be back in a moment. */
export function isMonitorUsable(): boolean {
  return (monitor !== null || brokenSince !== null) && !isMonitorFailing()
}

/** Whether the helper was lost and the next one doesn't work either. */
export function isMonitorFailing(): boolean {
  return brokenSince !== null && Date.now() - brokenSince > FAILING_AFTER_MS
}

export function monitorPath(): string | undefined {
  return findHelperProgram(HELPER)
}

/** Starts the helper when it isn't running, and checks whether it still answers when it is. Every poll calls this. */
export function keepMonitorRunning(): void {
  if (monitor) checkOn(monitor)
  else if (!isWithin(RESTART_MS, lostAt)) startMonitor()
}

export function startMonitor(): void {
  if (isQuitting) return
  const program = monitorPath()
  if (!program) {
    if (!isMissingLogged) console.error(`[activeSpeaker] ${HELPER} not found — speaker tags off`)
    isMissingLogged = true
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
  process.on('error', (error) => handleLoss(started, `error: ${error.message}`))
  process.on('exit', (code, signal) =>
    handleLoss(started, `exit code=${code ?? '-'} signal=${signal ?? '-'}`),
  )
  // The new helper may have nothing to report for a long time. Asking for a dump makes it answer, which ends the
  // message to the user that names are missing.
  if (brokenSince !== null) void requestDump()
}

function checkOn(running: Monitor): void {
  const now = Date.now()
  if (running.askedAt !== null) {
    if (now - running.askedAt > DUMP_WAIT_MS) handleLoss(running, 'it does not answer', running.heardAt)
  } else if (now - running.heardAt > QUIET_MS) {
    running.askedAt = now
    void requestDump()
  }
}

/** Called when the helper has ended or no longer answers. Nobody has watched the windows since `unwatchedFrom`. */
function handleLoss(lost: Monitor, why: string, unwatchedFrom = Date.now()): void {
  if (lost !== monitor) return
  console.warn(`[activeSpeaker] helper stopped (${why})`)
  brokenSince ??= unwatchedFrom
  lostAt = Date.now()
  markUnwatched(unwatchedFrom)
  end(lost)
}

/** Stops the helper, and forgets that one was lost before. */
export function stopMonitor(): void {
  brokenSince = null
  lostAt = Number.NEGATIVE_INFINITY
  isMissingLogged = false
  if (monitor) end(monitor)
}

export function stopMonitorForQuit(): void {
  isQuitting = true
  stopMonitor()
}

function end(ended: Monitor): void {
  monitor = null
  // A helper that hangs may not react to a gentler signal.
  ended.process.kill('SIGKILL')
}

function read(running: Monitor, chunk: string): void {
  const [rest = '', ...lines] = chunk.split('\n')
  running.line += rest
  for (const next of lines) {
    if (handleLine(running.line)) {
      Object.assign(running, { heardAt: Date.now(), askedAt: null, nonsense: 0 })
      brokenSince = null
    } else if (++running.nonsense > MAX_NONSENSE_LINES) break
    running.line = next
  }
  if (running.nonsense > MAX_NONSENSE_LINES || running.line.length > MAX_LINE_CHARS)
    handleLoss(running, 'it talks nonsense', running.heardAt)
}

function handleLine(line: string): boolean {
  const report = record(parsedJson(line))
  if (report.event !== 'dump') return handleReport(report)
  const waiters = dumpWaiters
  dumpWaiters = []
  for (const answer of waiters) answer(texts(report.lines))
  return true
}

/**
 * Asks the helper for everything that the windows of the meeting applications hold, one element in each line. Returns
 * null when it doesn't answer.
 */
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
