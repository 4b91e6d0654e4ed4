// Where the desk is to be found. It stays the same from one start to the next, so that an open page comes back by
// itself and a bookmark keeps its worth.

import { readFileSync } from 'node:fs'
import { deskPath, writeWhole } from './desk-folder.ts'

export interface Place {
  port: number
  /** Opens the desk to whoever shows it. */
  secret: string
}

/** The link that a browser is opened with. */
export function linkTo({ port, secret }: Place): string {
  return `http://127.0.0.1:${port}/?key=${secret}`
}

export function rememberedPlace(): Place | null {
  try {
    const { port, secret } = JSON.parse(readFileSync(deskPath('place.json'), 'utf8'))
    return Number.isInteger(port) && typeof secret === 'string' && secret !== '' ? { port, secret } : null
  } catch {
    // The first start, or a damaged file: the desk then opens at a new place.
    return null
  }
}

export function rememberPlace(place: Place): void {
  try {
    writeWhole(deskPath('place.json'), JSON.stringify(place))
  } catch (error) {
    console.warn("[desk] the next start will be at another address, since this one can't be kept:", error)
  }
}
