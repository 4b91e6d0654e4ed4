// The profile of the user: a short text that Ombrel rewrites at night.

import { statSync } from 'node:fs'
import { excerpt } from '../../shared/text.ts'
import { texts } from '../../shared/untrusted.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readText } from '../foundation/read-text.ts'
import { stateFile } from '../foundation/state-file.ts'
import { keepVersion } from './history.ts'

const PROMPT_CHARS = 1000

const path = () => dataPath('memory', 'PROFILE.md')

/** Returns the profile for a prompt, which is cut when it is long. Empty when there is none. */
export function readProfileText(): string {
  return excerpt(readText(path()).trim(), 0, PROMPT_CHARS)
}

/** Returns null when there is no profile yet. */
export function readProfile(): { text: string; updatedAt: number } | null {
  const text = readText(path()).trim()
  return text ? { text, updatedAt: Math.round(statSync(path()).mtimeMs) } : null
}

/** The last profiles that Ombrel has written. Any other text is the user's own. */
const written = stateFile(
  () => dataPath('bot', 'profile.json'),
  ({ profiles }) => ({ profiles: texts(profiles) }),
)

/** Replaces the profile, unless the user has changed it. */
export function writeProfileText(text: string): void {
  const now = readText(path()).trim()
  const { profiles } = written.read()
  if (now && profiles.length > 0 && !profiles.includes(now)) return
  // Earlier versions of Ombrel didn't remember what they had written, so this text may be the user's.
  if (now && profiles.length === 0 && !keepVersion('PROFILE', 'update', 'gardener')) return
  // Both are stored, since a crash may leave either of them in the file.
  written.write({ profiles: [now, text.trim()] })
  writeFileAtomicSync(path(), `${text.trim()}\n`)
}
