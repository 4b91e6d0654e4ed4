// The desk's place is its port and its key. The port stays the same at the next start, because browsers store what pages remember
// for each port. The key changes, because a program that takes the port after Ombrel could read the one that the browser stores.

import { readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { secretText } from '../cryptography.ts'
import { deskPath, writeWhole } from '../desk-folder.ts'

export interface Place {
  port: number
  /** The key that gives access to the desk. */
  secret: string
}

interface RememberedPlace extends Place {
  /** The key that the open page was told before a restart. Only the next start uses it. */
  nextSecret?: string
  /** The id of the process that has this place. */
  process: number
}

const OPENING_MS = 20_000
const LOOK_MS = 50

/** The link with which the desk is opened in a browser. */
export function linkTo({ port, secret }: Place): string {
  return `http://127.0.0.1:${port}/?key=${secret}`
}

/** Chooses and stores the key of the next start. The open page gets it, so that it can connect again by itself. */
export function agreeOnNextSecret(place: Place): string {
  const nextSecret = secretText()
  rememberPlace({ ...place, nextSecret })
  return nextSecret
}

export function rememberedPlace(): RememberedPlace | null {
  try {
    const place = JSON.parse(readFileSync(deskPath('place.json'), 'utf8'))
    const { port, secret, nextSecret } = place
    const isWhole = Number.isInteger(port) && [secret, nextSecret ?? secret].every(isSecret)
    return isWhole ? place : null
  } catch {
    // This is the first start, or the file is damaged. The desk then opens at a new place.
    return null
  }
}

function isSecret(value: unknown): boolean {
  return typeof value === 'string' && value !== ''
}

/**
 * The link of the instance that is already running, for a second start. That instance may itself still be starting, and until
 * then the stored place is an old one. So this waits, and returns null if it takes too long.
 */
export async function runningLink(): Promise<string | null> {
  for (const end = Date.now() + OPENING_MS; Date.now() < end; await wait(LOOK_MS)) {
    const place = rememberedPlace()
    // An instance that is restarting keeps its process id, and will use the next key.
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
