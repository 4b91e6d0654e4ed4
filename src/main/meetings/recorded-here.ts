// Knows which meetings came into being on this computer. The data folder may be synchronised, and then also holds those
// that another computer is recording, or of which only a part has arrived. Only the computer that has made a meeting can
// tell whether it is over and empty.

import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText } from '../foundation/read-text.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { hasSession } from './meeting-folders.ts'

export const MACHINE_FILE = 'recorded-on.txt'

/** Names this computer. Its own name won't do: another one may have the same, and it can change with the network. */
function thisMachine(): string {
  const { ino, birthtimeMs } = statSync(homedir())
  return `${ino}-${Math.round(birthtimeMs)}`
}

export function isRecordedHere(folder: string): boolean {
  return readText(join(folder, MACHINE_FILE)) === thisMachine()
}

/**
 * Earlier versions left no mark, so a missing one doesn't speak of another computer. Before anything is deleted, ask
 * `isRecordedHere`.
 */
export function isRecordedElsewhere(folder: string): boolean {
  const machine = readText(join(folder, MACHINE_FILE))
  return machine !== '' && machine !== thisMachine()
}

/**
 * To be called for each meeting that is recorded here or that this computer fetches from the phone. Returns false if the
 * meeting has no record yet, or can't be marked.
 */
export function markRecordedHere(folder: string): boolean {
  if (!hasSession(folder)) return false
  if (isRecordedHere(folder)) return true
  tryOrLog('[sessions] the computer is not noted', () =>
    writeFileAtomicSync(join(folder, MACHINE_FILE), thisMachine()),
  )
  return isRecordedHere(folder)
}
