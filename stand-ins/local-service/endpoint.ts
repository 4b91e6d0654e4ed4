import { execFileSync } from 'node:child_process'
import { existsSync, rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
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

export function readEndpoint(): Endpoint | null {
  return readJson<Endpoint>(FILE())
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

  const owner = Number(process.env.OMBREL_STAND_IN_OWNER)
  setInterval(() => {
    const named = readEndpoint()
    if (!existsSync(FILE())) onLost('the endpoint file is gone')
    else if (named && named.pid !== process.pid) onLost(`process ${named.pid} serves this data folder now`)
    else if (owner && !isAlive(owner) && !isNeeded()) onLost(`process ${owner} has ended`)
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
