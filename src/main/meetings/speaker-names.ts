// Who speaks in a transcript. The user can rename each speaker of a meeting; when that only corrects how a name is
// spelt, the new spelling holds in all meetings, past and to come.

import { join } from 'node:path'
import { itemKey } from '../../shared/action-key.ts'
import type { RenameSpeakerResult, TranscriptSegment } from '../../shared/contract/meetings.ts'
import { displaySpeaker } from '../../shared/display-speaker.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { createHook } from '../foundation/hook.ts'
import { type StateFile, stateFile } from '../foundation/state-file.ts'
import { addVocabularyTerm } from '../knowledge/vocabulary.ts'
import { existingFolder, folderForId, readSession } from './meeting-folders.ts'
import { minutesFile, type StoredMinutes, sectionsOf } from './minutes-file.ts'
import { isSpellingFix, replaceName } from './name-spelling.ts'
import { renamePersonPage } from './person-page.ts'
import { writeSnapshotSummary } from './snapshot-page.ts'

const NAME_CHARS = 60
const GENERIC = /^(?:you|others|speaker|audio|mic|system|room|me|我|对方|其他人)$/i

type Names = Record<string, string>

/** A name has changed in the action items of a meeting; each old key with the new one. */
export const actionsReworded = createHook<[id: string, keys: Map<string, string>]>()

/** The names that the user gave the speakers of one meeting, by the labels that its page shows. */
function namesOf(folder: string): StateFile<Names> {
  return stateFile(() => join(folder, 'speaker-names.json'), onlyNames)
}

/** The right spellings of names that were heard wrongly, by the wrong ones in lower case. */
const aliases = stateFile(() => dataPath('data', 'speaker-aliases.json'), onlyNames)

/** Without a prototype: a label is looked up as it was heard. */
function onlyNames(stored: Record<string, unknown>): Names {
  const names = Object.entries(stored).filter(([, name]) => typeof name === 'string')
  return Object.assign(Object.create(null), Object.fromEntries(names))
}

/** What the user has called the speakers of a meeting so far. */
export function speakerNames(id: string): Names {
  return namesOf(folderForId(id)).read()
}

/** Names the speakers of a meeting as the user did; changes the segments themselves. */
export function applySpeakerNames(folder: string, segments: TranscriptSegment[]): TranscriptSegment[] {
  const names = namesOf(folder).read()
  for (const segment of segments) segment.speaker = names[displaySpeaker(segment)] || segment.speaker
  return applyGlobalSpeakerAliases(segments)
}

/** The people who were expected at a meeting, under the names that its speakers have now. */
export function withSpeakerNames(folder: string, people: string[]): string[] {
  const names = namesOf(folder).read()
  const spellings = aliases.read()
  return people.map((person) => names[person] || spellings[person.toLowerCase()] || person)
}

/** Spells names right that were heard wrongly before; changes the segments themselves. */
export function applyGlobalSpeakerAliases(segments: TranscriptSegment[]): TranscriptSegment[] {
  const spellings = aliases.read()
  for (const segment of segments) {
    const heard = segment.speaker || (GENERIC.test(segment.channel) ? '' : segment.channel)
    segment.speaker = spellings[heard.toLowerCase()] || segment.speaker
  }
  return segments
}

export async function renameSpeaker(id: string, from: string, to: string): Promise<RenameSpeakerResult> {
  const heard = from.trim()
  const name = to.trim().slice(0, NAME_CHARS)
  nameLabels(existingFolder(id), heard, name)
  quietly(() => addVocabularyTerm(name))

  if (!isOtherName(heard, name)) return { generic: true, summaryRewritten: false, global: false }

  const isFix = isSpellingFix(heard, name)
  const isGlobal = isFix && quietly(() => addAlias(heard, name))
  const summaryRewritten = await renameInMinutes(id, heard, name)
  if (isFix) await renamePersonPage(heard, name).catch(warn)
  return { generic: false, summaryRewritten, global: isGlobal }
}

/** Whether both name somebody, and not just in other letters. */
function isOtherName(from: string, to: string): boolean {
  return from !== '' && to !== '' && !GENERIC.test(from) && from.toLowerCase() !== to.toLowerCase()
}

function nameLabels(folder: string, from: string, to: string): void {
  namesOf(folder).change((names) => {
    const labels = Object.keys(names).filter((label) => names[label] === from)
    for (const label of labels.length > 0 ? labels : [from]) names[label] = to
  })
}

function addAlias(heard: string, name: string): void {
  aliases.change((spellings) => {
    for (const [other, spelling] of Object.entries(spellings)) {
      if (spelling.toLowerCase() === heard.toLowerCase()) spellings[other] = name
    }
    spellings[heard.toLowerCase()] = name
  })
}

/** Writing minutes takes a while: gives their speakers the names that the user chose since the names were `then`. */
export function renameSince<Minutes extends object>(id: string, then: Names, minutes: Minutes): Minutes {
  let present = minutes
  for (const [label, name] of Object.entries(speakerNames(id))) {
    const before = then[label] ?? label
    if (isOtherName(before, name)) present = renamed(present, before, name)
  }
  return present
}

const REWRITTEN = ['summary', 'actionItems', 'waitingOn', 'followUps', 'remember']

/** True when the minutes named the speaker. */
async function renameInMinutes(id: string, from: string, to: string): Promise<boolean> {
  const folder = folderForId(id)
  const file = minutesFile(folder)
  const minutes = file.read()
  const present = renamed(minutes, from, to)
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

function renamed<Minutes extends object>(minutes: Minutes, from: string, to: string): Minutes {
  const fields = Object.entries(minutes).filter(([field]) => REWRITTEN.includes(field))
  const present = fields.map(([field, value]) => [field, renameIn(value, from, to)])
  return { ...minutes, ...Object.fromEntries(present) }
}

function renameIn(value: unknown, from: string, to: string): unknown {
  if (typeof value === 'string') return replaceName(value, from, to)
  return Array.isArray(value) ? value.map((item) => renameIn(item, from, to)) : value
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
