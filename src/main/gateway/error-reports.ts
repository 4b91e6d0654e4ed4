// Reports important failures to the makers of Ombrel, unless the user has turned that off. A report that can't be made
// or delivered never disturbs the caller.

import { open } from 'node:fs/promises'
import { release } from 'node:os'
import { desktop } from '../../platform/desktop.ts'
import { list, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { delay } from '../foundation/delay.ts'
import { mainLogPath } from '../foundation/log/file-log.ts'
import { readSetting } from '../foundation/settings.ts'
import { stateFile } from '../foundation/state-file.ts'
import { gatewayFetch } from './gateway.ts'
import { logTail, scrubLine } from './log-scrubbing.ts'
import { replyOf } from './reply.ts'

interface ErrorReport {
  kind: string
  code: string
  message: string
  app_version: string
  os: string
  arch: string
  ui_lang: string
  main_log: string
  daemon_log: string
  /** When the report was made. This is not sent. */
  at: number
}

interface ErrorReportState {
  /** The UTC day that `sent` belongs to. */
  day: string
  /** What was reported on that day, as "<kind>:<code>". */
  sent: string[]
  queue: ErrorReport[]
}

const PER_DAY = 5
const MOST_QUEUED = 5
const QUEUE_MS = 3 * 24 * 60 * 60_000
const LOG_WINDOW_MS = 600_000
const LOG_LINES = 200
const LOG_BYTES = 512 * 1024
/** The log lines of a failure may be written a little later than its report is asked for. */
const LOG_DELAY_MS = 1500
const START_DELAY_MS = 60_000

const stored = stateFile(() => dataPath('bot', 'error-reports.json'), currentState)

function currentState({ day, sent, queue }: Record<string, unknown>): ErrorReportState {
  const today = new Date().toISOString().slice(0, 10)
  const reports = list(queue) as ErrorReport[]
  return {
    day: today,
    sent: day === today ? texts(sent) : [],
    queue: reports.filter((report) => report?.at > Date.now() - QUEUE_MS),
  }
}

let work = Promise.resolve()

/** Runs jobs one after the other: two at the same time would overwrite each other's records. */
function afterEarlierWork(job: () => Promise<void>): Promise<void> {
  work = work.then(job).catch(() => {})
  return work
}

/** Reports a failure in the background, each at most once a day, and only a few different ones a day. */
export function reportError(kind: string, code: string, message = ''): void {
  if (readSetting('errorReports')) void afterEarlierWork(() => report(kind, code, message))
}

async function report(kind: string, code: string, message: string): Promise<void> {
  const state = stored.read()
  const key = `${kind}:${code}`
  if (state.sent.includes(key) || state.sent.length >= PER_DAY) return
  state.sent.push(key)

  await delay(LOG_DELAY_MS)
  const [mainLog, serviceLog] = await Promise.all([tail(mainLogPath()), tail(dataPath('logs', 'daemon.log'))])
  state.queue.push({
    kind,
    code: code.replace(/[^\w.:-]/g, '_').slice(0, 80) || 'unknown',
    message: scrubLine(message).slice(0, 500),
    app_version: desktop.application.version,
    os: release(),
    arch: process.arch,
    ui_lang: readSetting('uiLanguage'),
    main_log: mainLog,
    daemon_log: serviceLog,
    at: Date.now(),
  })
  state.queue = state.queue.slice(-MOST_QUEUED)
  await deliver(state)
}

/** Sends the reports that an earlier run of the application could not deliver, some time after the start. */
export function flushQueuedReports(): void {
  if (!readSetting('errorReports')) return
  setTimeout(() => afterEarlierWork(() => deliver(stored.read())), START_DELAY_MS).unref()
}

/** Deletes the reports that are waiting. To be called when the user turns reports off. */
export function dropQueuedReports(): Promise<void> {
  return afterEarlierWork(async () => stored.write({ ...stored.read(), queue: [] }))
}

async function deliver(state: ErrorReportState): Promise<void> {
  if (state.queue.length === 0) return
  const undelivered: ErrorReport[] = []
  for (const queued of state.queue) {
    // The user may turn reports off while one is being gathered, or sent.
    if (!readSetting('errorReports')) break
    if (!(await send(queued))) undelivered.push(queued)
  }
  stored.write({ ...state, queue: undelivered })
}

/** Returns false when the report should be sent again. One that the gateway refuses for good counts as delivered. */
async function send({ at: _, ...body }: ErrorReport): Promise<boolean> {
  try {
    const headers = { 'Content-Type': 'application/json' }
    const init = { method: 'POST', headers, body: JSON.stringify(body) }
    const response = await gatewayFetch('/v1/errors/report', init)
    return (await replyOf(response)) !== null && response.status !== 401 && response.status < 500
  } catch {
    return false
  }
}

async function tail(path: string): Promise<string> {
  try {
    await using file = await open(path)
    const { size } = await file.stat()
    const start = Math.max(0, size - LOG_BYTES)
    const { buffer, bytesRead } = await file.read(Buffer.alloc(size - start), 0, size - start, start)
    return logTail(buffer.toString('utf8', 0, bytesRead), Date.now(), LOG_WINDOW_MS, LOG_LINES)
  } catch {
    return ''
  }
}
