// Where the desk is to be found. The port stays the same from one start to the next, since browsers keep what pages
// remember by it. The key does not: whoever listens at the port after Ombrel can read the one that the browser keeps.

import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { deskPath, writeWhole } from '../desk-folder.ts'

export interface Place {
  port: number
  /** Opens the desk to whoever shows it. */
  secret: string
}

interface RememberedPlace extends Place {
  /** What the open page was told before Ombrel began to start again; only the next start takes it. */
  nextSecret?: string
  /** Whose place it is; 0 for that of an earlier version. */
  process: number
}

const OPENING_MS = 20_000
const LOOK_MS = 50

/** The link that a browser is opened with. */
export function linkTo({ port, secret }: Place): string {
  return `http://127.0.0.1:${port}/?key=${secret}`
}

export function newSecret(): string {
  return randomBytes(24).toString('base64url')
}

/** Gives the key of the next start, so that the open page comes back by itself. */
export function agreeOnNextSecret(place: Place): string {
  const nextSecret = newSecret()
  rememberPlace({ ...place, nextSecret })
  return nextSecret
}

export function rememberedPlace(): RememberedPlace | null {
  try {
    const stored = JSON.parse(readFileSync(deskPath('place.json'), 'utf8'))
    const { port, secret, nextSecret } = stored
    const isWhole = Number.isInteger(port) && [secret, nextSecret ?? secret].every(isSecret)
    return isWhole ? { port, secret, nextSecret, process: Number(stored.process) || 0 } : null
  } catch {
    // The first start, or a damaged file: the desk then opens at a new place.
    return null
  }
}

function isSecret(value: unknown): boolean {
  return typeof value === 'string' && value !== ''
}

/**
 * The link of the Ombrel that runs now, for whoever starts it once more. It may only just have been started itself, and
 * until its desk is open the file tells of the last one. Null when it takes too long.
 */
export async function runningLink(): Promise<string | null> {
  for (const end = Date.now() + OPENING_MS; Date.now() < end; await wait(LOOK_MS)) {
    const place = rememberedPlace()
    // One that starts again keeps its number, and its next key counts by then.
    if (place && isAlive(place.process)) return linkTo({ ...place, secret: place.nextSecret ?? place.secret })
  }
  return null
}

function isAlive(id: number): boolean {
  try {
    return process.kill(id, 0)
  } catch {
    return false
  }
}

export function rememberPlace(place: Omit<RememberedPlace, 'process'>): void {
  try {
    writeWhole(deskPath('place.json'), JSON.stringify({ ...place, process: process.pid }))
  } catch (error) {
    console.warn("[desk] the next start will be at another address, since this one can't be kept:", error)
  }
}
