// The profile of the user: a short text that Ombrel rewrites at night.

import { statSync } from 'node:fs'
import { excerpt } from '../../shared/text.ts'
import { number, texts } from '../../shared/untrusted.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readText } from '../foundation/read-text.ts'
import { stateFile } from '../foundation/state-file.ts'
import { lastForgottenAt } from './forgotten.ts'
import { keepVersion } from './history.ts'
import { isFromNight } from './upkeep.ts'

const PROMPT_CHARS = 1000

const path = () => dataPath('memory', 'PROFILE.md')

/**
 * Returns the profile for a prompt, which is cut when it is long. Empty when there is none that still holds.
 */
export function readProfileText(): string {
  return excerpt(readProfile()?.text ?? '', 0, PROMPT_CHARS)
}

/** Returns null when there is no profile, or when the user has deleted or corrected what it tells since Ombrel wrote it. */
export function readProfile(): { text: string; updatedAt: number } | null {
  const text = readText(path()).trim()
  if (!text) return null
  const { profiles, readAt } = written.read()
  const fileDate = Math.round(statSync(path()).mtimeMs)
  if (!isOurs(text, profiles)) return { text, updatedAt: fileDate }
  // A copy of the file has a newer date.
  const updatedAt = readAt || fileDate
  return updatedAt < lastForgottenAt({ inProfile: true }) ? null : { text, updatedAt }
}

/** The last profiles that Ombrel has written. Any other text is the user's own. */
const written = stateFile(
  () => dataPath('bot', 'profile.json'),
  ({ profiles, readAt }) => ({
    profiles: texts(profiles),
    /** When the memories were read that the last one sums up. */
    readAt: number(readAt),
  }),
)

/**
 * Replaces the profile, unless the user has written or changed it. An empty text removes it. `readAt` is when the memories were read
 * from which it was written.
 */
export function writeProfileText(text: string, readAt: number): void {
  const now = readText(path()).trim()
  const { profiles } = written.read()
  if ((!now && !text.trim()) || (now && !isOurs(now, profiles))) return
  if (now && profiles.length === 0 && !keepVersion('PROFILE', 'update', 'gardener')) return
  // Both are stored, since a crash may leave either of them in the file.
  written.write({ profiles: [now, text.trim()], readAt })
  writeFileAtomicSync(path(), `${text.trim()}\n`)
}

/** Empties a profile that may still tell what the user has deleted, for other programs that read the file. */
export async function dropOutdatedProfile(): Promise<void> {
  if (!readProfile()) writeProfileText('', Date.now())
}

/** Earlier versions of Ombrel didn't remember what they had written, but only wrote it at night. */
function isOurs(text: string, profiles: string[]): boolean {
  return profiles.length > 0 ? profiles.includes(text) : isFromNight(statSync(path()).mtimeMs)
}
