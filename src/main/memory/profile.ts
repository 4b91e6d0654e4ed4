// The profile of the user: a short text that Ombrel rewrites at night.

import { statSync } from 'node:fs'
import { excerpt } from '../../shared/text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readText } from '../foundation/read-text.ts'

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

/** @awaited */
export function writeProfileText(text: string): void {
  writeFileAtomicSync(path(), `${text.trim()}\n`)
}
