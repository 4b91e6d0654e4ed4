import { execFileSync } from 'node:child_process'
import { existsSync, rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { json, type Routes } from '../serving.ts'
import { inData, readJson, writeWhole } from './data-folder.ts'
import { log } from './log.ts'

interface Endpoint {
  pid: number
  started_at: string
  http: { url: string; token: string }
}

const FILE = () => inData('daemon.endpoint.json')
const CHECK_MS = 1000
const END_WAIT_MS = 3000
const TAKE_OVER_MS = 2000

export function readEndpoint(): Endpoint | null {
  return readJson<Endpoint>(FILE())
}

/** The process that the local service runs for: `npm start`, or a test. Without one, the local service runs until it is ended. */
const owner = () => Number(process.env.OMBREL_STAND_IN_OWNER)
const hasLostOwner = () => owner() > 0 && !isAlive(owner())

/**
 * The next start of Ombrel may find the local service of the last one, which goes on with a recording, or is about to end. It then
 * works for this start, whose gateway may have another address.
 */
export async function takeOverService(environment: Record<string, string | undefined>): Promise<void> {
  const running = readEndpoint()
  if (!running) return
  const { url, token } = running.http
  const body = JSON.stringify(
    Object.fromEntries(Object.entries(environment).filter(([name]) => name.startsWith('OMBREL_'))),
  )
  const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` }
  const signal = AbortSignal.timeout(TAKE_OVER_MS)
  // If it doesn't answer, it has ended, and the application starts another.
  await fetch(new URL('/owner', url), { method: 'POST', headers, body, signal }).catch(() => {})
}

export const ownerRoutes: Routes = {
  'POST /owner': ({ fields }) => {
    // A second `npm start` only passes its link to the first, and ends.
    if (!hasLostOwner()) return json({ error: 'owned' }, 409)
    Object.assign(process.env, fields)
    log(`working for process ${owner()} now`)
    return json({ ok: true })
  },
}

/**
 * Makes this process the only local service of the data folder. `onLost` is called when it has to end: another process has taken
 * its place, the folder was deleted, or the process that it runs for has ended and nothing else needs it.
 */
export async function claimDataFolder(
  url: string,
  token: string,
  isNeeded: () => boolean,
  onLost: (why: string) => void,
): Promise<void> {
  const older = readEndpoint()
  if (older && older.pid !== process.pid) await endService(older.pid)
  const endpoint: Endpoint = { pid: process.pid, started_at: new Date().toISOString(), http: { url, token } }
  writeWhole(FILE(), JSON.stringify(endpoint, null, 2), 0o600)

  setInterval(() => {
    const named = readEndpoint()
    if (!existsSync(FILE())) onLost('the endpoint file is gone')
    else if (named && named.pid !== process.pid) onLost(`process ${named.pid} serves this data folder now`)
    else if (hasLostOwner() && !isNeeded()) onLost(`process ${owner()} has ended`)
  }, CHECK_MS).unref()
}

export function leaveDataFolder(): void {
  if (readEndpoint()?.pid === process.pid) rmSync(FILE(), { force: true })
}

async function endService(pid: number): Promise<void> {
  // The process id may belong to another program by now, which must not be killed.
  if (!isAlive(pid) || !commandLine(pid).includes('ombrel-daemon')) return
  log(`ending the older service, process ${pid}`)
  process.kill(pid)
  const patience = Date.now() + END_WAIT_MS
  while (isAlive(pid) && Date.now() < patience) await wait(20)
  if (isAlive(pid)) process.kill(pid, 'SIGKILL')
}

function commandLine(pid: number): string {
  try {
    return execFileSync('ps', ['-o', 'command=', '-p', String(pid)], { encoding: 'utf8' })
  } catch {
    return ''
  }
}

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
