import { existsSync } from 'node:fs'
import { join } from 'node:path'

/** Whether a meeting has a sound file. Only meetings from the phone do. */
export function hasSound(folder: string): boolean {
  return existsSync(join(folder, 'audio.m4a'))
}
