// The user gives a speaker another name. It holds in the meeting and its minutes; when it only corrects how a name is
// spelt, it holds in all meetings and on the person's page too.

import { itemKey } from '../../shared/action-key.ts'
import type { RenameSpeakerResult } from '../../shared/contract/meetings.ts'
import { displaySpeaker } from '../../shared/display-speaker.ts'
import { createHook } from '../foundation/hook.ts'
import { readText } from '../foundation/read-text.ts'
import { addVocabularyTerm } from '../knowledge/vocabulary.ts'
import { readInvite } from './invite.ts'
import { folderForId, readSession } from './meeting-folders.ts'
import { minutesFile, type StoredMinutes, sectionsOf } from './minutes-file.ts'
import { isSpellingFix, replaceName, soundsAlike } from './name-spelling.ts'
import { hasPersonPage, peopleNamedLike, renamePersonPage } from './person-page.ts'
import { writeSnapshotSummary } from './snapshot-page.ts'
import { addSpeakerAlias, applySpeakerNames, GENERIC, nameSpeaker, speakerNames } from './speaker-names.ts'
import { mergeSpeakerSidecar } from './speaker-sidecar.ts'
import { parseTranscript, transcriptPath } from './transcript.ts'

const NAME_CHARS = 60

/** A name has changed in the action items of a meeting; each old key with the new one. */
export const actionsReworded = createHook<[id: string, keys: Map<string, string>]>()

export async function renameSpeaker(id: string, from: string, to: string): Promise<RenameSpeakerResult> {
  const heard = from.trim()
  const name = to.trim().slice(0, NAME_CHARS)
  nameSpeaker(id, heard, name)
  quietly(() => addVocabularyTerm(name))

  if (!isOtherName(heard, name)) return { generic: true, summaryRewritten: false, global: false }

  const others = longerNames(id, heard)
  const isFix = isOnePerson(id, heard, name)
  const isGlobal = isFix && quietly(() => addSpeakerAlias(heard, name))
  const summaryRewritten = await renameInMinutes(id, heard, name, others)
  if (isFix) await renamePersonPage(heard, name, others).catch(warn)
  return { generic: false, summaryRewritten, global: isGlobal }
}

/** Whether both name somebody, and not just in other letters. */
function isOtherName(from: string, to: string): boolean {
  return from !== '' && to !== '' && !GENERIC.test(from) && from.toLowerCase() !== to.toLowerCase()
}

/** Surely so, since two people who were taken for one can't be told apart again. */
function isOnePerson(id: string, heard: string, name: string): boolean {
  const isGuestList = (people: string[]) => people.includes(heard) && people.includes(name)
  if (guestLists(id).some(isGuestList)) return false
  return soundsAlike(heard, name) || (isSpellingFix(heard, name) && !hasPersonPage(name))
}

/** Who was at a meeting, and who was invited. One person may be spelt differently in the two, but not within one. */
function guestLists(id: string): string[][] {
  const folder = folderForId(id)
  return [readSession(folder)?.participants ?? [], readInvite(folder).invitees.map(({ name }) => name)]
}

/** The names of other people in which a name occurs, as "Tom" does in "Tom Lee" and "王明" in "王明华". */
function longerNames(id: string, name: string): string[] {
  const folder = folderForId(id)
  const segments = mergeSpeakerSidecar(folder, parseTranscript(readText(transcriptPath(folder))))
  const speakers = new Set(applySpeakerNames(folder, segments).map(displaySpeaker))
  const people = [...speakers, ...guestLists(id).flat(), ...peopleNamedLike(name)]
  return people.filter((other) => other !== name && other.includes(name))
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
    if (isOtherName(before, name)) present = renamed(present, before, name, longerNames(id, before))
  }
  return present
}

const REWRITTEN = ['summary', 'actionItems', 'waitingOn', 'followUps', 'remember']

/** True when the minutes named the speaker. */
async function renameInMinutes(id: string, from: string, to: string, others: string[]): Promise<boolean> {
  const folder = folderForId(id)
  const file = minutesFile(folder)
  const minutes = file.read()
  const present = renamed(minutes, from, to, others)
  if (JSON.stringify(present) === JSON.stringify(minutes)) return false

  file.write({ ...present, renamedAt: new Date().toISOString() })
  actionsReworded.emit(id, newKeys(minutes, present))
  await writeSnapshotSummary(id, readSession(folder)?.wiki, sectionsOf(present)).catch(warn)
  return true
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

function renamed<Minutes extends object>(
  minutes: Minutes,
  from: string,
  to: string,
  others: string[],
): Minutes {
  const fields = Object.entries(minutes).filter(([field]) => REWRITTEN.includes(field))
  const present = fields.map(([field, value]) => [field, renameIn(value, from, to, others)])
  return { ...minutes, ...Object.fromEntries(present) }
}

function renameIn(value: unknown, from: string, to: string, others: string[]): unknown {
  if (typeof value === 'string') return replaceName(value, from, to, others)
  return Array.isArray(value) ? value.map((item) => renameIn(item, from, to, others)) : value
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
