// The user gives a speaker another name. It holds in the meeting and its minutes; when it only corrects how a name is
// spelt, it holds in all meetings and on the person's page too.

import { itemKey } from '../../shared/action-key.ts'
import type { RenameSpeakerResult } from '../../shared/contract/meetings.ts'
import { createHook } from '../foundation/hook.ts'
import { renamePersonPage } from '../knowledge/entity-page.ts'
import { replaceName } from '../knowledge/name-spelling.ts'
import { addVocabularyTerm, removeVocabularyTerm } from '../knowledge/vocabulary.ts'
import { folderForId } from './meeting-folders.ts'
import { minutesFile, type StoredMinutes, sectionsOf } from './minutes-file.ts'
import { isOnePerson, longerNames } from './namesakes.ts'
import { renameInSnapshot, writeSnapshotSummary } from './snapshot-blocks.ts'
import { addSpeakerAlias, GENERIC, nameSpeaker, speakerNames } from './speaker-names.ts'

const NAME_CHARS = 60

/** A name has changed in the action items of a meeting; each old key with the new one. */
export const actionsReworded = createHook<[id: string, keys: Map<string, string>]>()

export async function renameSpeaker(id: string, from: string, to: string): Promise<RenameSpeakerResult> {
  const heard = from.trim()
  const name = to.trim().slice(0, NAME_CHARS)
  nameSpeaker(id, heard, name)
  if (!GENERIC.test(name)) quietly(() => addVocabularyTerm(name))
  if (!isOtherName(heard, name)) return { generic: true, summaryRewritten: false, global: false }

  const rename = renaming(id, heard, name)
  const summaryRewritten = renameInMinutes(id, rename)
  if (!(await isOnePerson(id, heard, name))) return { generic: false, summaryRewritten, global: false }

  const isGlobal = quietly(() => addSpeakerAlias(heard, name))
  // Else transcripts go on being corrected to the wrong spelling.
  quietly(() => removeVocabularyTerm(heard))
  await renamePersonPage(heard, name, rename).catch(warn)
  return { generic: false, summaryRewritten, global: isGlobal }
}

/** Whether both name somebody, and not just in other letters. "You" tells who a speaker is, and is nobody's name. */
function isOtherName(from: string, to: string): boolean {
  const areNames = [from, to].every((name) => name !== '' && !GENERIC.test(name))
  return areNames && from.toLowerCase() !== to.toLowerCase()
}

type Rename = (text: string) => string

/** Puts the new name into texts about a meeting, and leaves the names of others alone: "Tom Lee" beside "Tom". */
function renaming(id: string, from: string, to: string): Rename {
  const others = longerNames(id, from)
  return (text) => replaceName(text, from, to, others)
}

/** True when the minutes named the speaker. */
function renameInMinutes(id: string, rename: Rename): boolean {
  const file = minutesFile(folderForId(id))
  const minutes = file.read()
  const present = renamed(minutes, rename)
  if (JSON.stringify(present) === JSON.stringify(minutes)) return false

  file.write({ ...present, renamedAt: new Date().toISOString() })
  actionsReworded.emit(id, newKeys(minutes, present))
  quietly(() => renameInSnapshot(id, rename))
  writeSnapshotSummary(id, sectionsOf(present)).catch(warn)
  return true
}

/** Writing minutes takes a while: gives their speakers the names that the user chose since the names were `then`. */
export function renameSince<Minutes extends object>(
  id: string,
  then: Record<string, string>,
  minutes: Minutes,
): Minutes {
  let present = minutes
  for (const [label, name] of Object.entries(speakerNames(id))) {
    const before = then[label] ?? label
    if (isOtherName(before, name)) present = renamed(present, renaming(id, before, name))
  }
  return present
}

const REWRITTEN = ['summary', 'actionItems', 'waitingOn', 'followUps', 'remember']

function renamed<Minutes extends object>(minutes: Minutes, rename: Rename): Minutes {
  const fields = Object.entries(minutes).filter(([field]) => REWRITTEN.includes(field))
  const present = fields.map(([field, value]) => [field, renameIn(value, rename)])
  return { ...minutes, ...Object.fromEntries(present) }
}

function renameIn(value: unknown, rename: Rename): unknown {
  if (typeof value === 'string') return rename(value)
  return Array.isArray(value) ? value.map((item) => renameIn(item, rename)) : value
}

/** Both hold the same items in the same order. */
function newKeys(before: StoredMinutes, after: StoredMinutes): Map<string, string> {
  const reworded = itemsOf(after)
  return new Map(itemsOf(before).map((item, position) => [itemKey(item), itemKey(reworded[position]!)]))
}

function itemsOf(minutes: StoredMinutes): string[] {
  const { actionItems, waitingOn, followUps } = sectionsOf(minutes)
  return [...actionItems, ...waitingOn, ...followUps]
}

/** The new name already holds in its meeting; what follows from it may fail. */
function quietly(work: () => unknown): boolean {
  try {
    work()
    return true
  } catch (error) {
    warn(error)
    return false
  }
}

function warn(error: unknown): void {
  console.warn('[speakers] a new name does not hold everywhere:', error)
}
