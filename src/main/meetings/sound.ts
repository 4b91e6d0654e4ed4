import { existsSync } from 'node:fs'
import { join } from 'node:path'

/** Whether a meeting can still be listened to: the phone sends what it has recorded. */
export function hasSound(folder: string): boolean {
  return existsSync(join(folder, 'audio.m4a'))
}
