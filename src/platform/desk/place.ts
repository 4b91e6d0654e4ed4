// Where the desk is to be found. The port stays the same from one start to the next, since browsers keep what pages
// remember by it. The key does not: whoever listens at the port after Ombrel can read the one that the browser keeps.

import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { deskPath, writeWhole } from './desk-folder.ts'

export interface Place {
  port: number
  /** Opens the desk to whoever shows it. */
  secret: string
}

interface RememberedPlace extends Place {
  /** What the open page was told before Ombrel began to start again; only the next start takes it. */
  nextSecret?: string
}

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
    const { port, secret, nextSecret } = JSON.parse(readFileSync(deskPath('place.json'), 'utf8'))
    const isWhole = Number.isInteger(port) && [secret, nextSecret ?? secret].every(isSecret)
    return isWhole ? { port, secret, nextSecret } : null
  } catch {
    // The first start, or a damaged file: the desk then opens at a new place.
    return null
  }
}

function isSecret(value: unknown): boolean {
  return typeof value === 'string' && value !== ''
}

export function rememberPlace(place: RememberedPlace): void {
  try {
    writeWhole(deskPath('place.json'), JSON.stringify(place))
  } catch (error) {
    console.warn("[desk] the next start will be at another address, since this one can't be kept:", error)
  }
}
