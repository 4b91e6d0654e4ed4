// The user gives a speaker another name. It holds in the meeting and its minutes; when it only corrects how a name is
// spelt, it holds in all meetings and on the person's page too.

import type { RenameSpeakerResult } from '../../../shared/contract/meetings.ts'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { displaySpeaker } from '../../../shared/meetings/display-speaker.ts'
import { createHook } from '../../foundation/hook.ts'
import { readText } from '../../foundation/read-text.ts'
import { renamePersonPage, restorePersonPage } from '../../knowledge/entity-page.ts'
import { replaceName } from '../../knowledge/name-spelling.ts'
import { addVocabularyTerm, removeVocabularyTerm, vocabularyItems } from '../../knowledge/vocabulary.ts'
import { folderForId } from '../meeting-folders.ts'
import { renameInSnapshot, writeSnapshotSummary } from '../snapshot-blocks.ts'
import { minutesFile, type StoredMinutes, sectionsOf } from '../summary/minutes-file.ts'
import { parseTranscript, transcriptPath } from '../transcript.ts'
import {
  forgetNameChange,
  keepNameChange,
  lastNameChange,
  linesBefore,
  type NameChange,
  notingLines,
  type Rename,
} from './name-changes.ts'
import { isOnePerson, longerNames } from './namesakes.ts'
import {
  addSpeakerAlias,
  applySpeakerNames,
  GENERIC,
  heardSpeakers,
  nameSpeaker,
  nameSpeakersAgain,
  restoreSpeakerAliases,
  speakerNames,
} from './speaker-names.ts'

const NAME_CHARS = 60

/** A name has changed in the action items of a meeting; each old key with the new one. */
export const actionsReworded = createHook<[id: string, keys: Map<string, string>]>()

export async function renameSpeaker(id: string, from: string, to: string): Promise<RenameSpeakerResult> {
  const heard = from.trim()
  const name = to.trim().slice(0, NAME_CHARS)
  const names = speakerNames(id)
  const earlier = lastNameChange(id, heard, name)
  const stillHolds = Object.keys(earlier?.labels ?? {}).some((label) => names[label] === heard)
  if (earlier && stillHolds) return takeBack(id, earlier)

  const isNewTerm = !isKnownTerm(name)
  const labels = nameSpeaker(id, heard, name)
  if (!GENERIC.test(name)) quietly(() => addVocabularyTerm(name))
  const change: NameChange = {
    from: heard,
    to: name,
    labels,
    lines: [],
    spellings: {},
    isNewTerm,
    page: null,
  }
  const result = isOtherName(heard, name) ? await renameEverywhere(id, change) : NOT_IN_TEXTS
  quietly(() => keepNameChange(id, change))
  return result
}

/** The minutes don't have the name, or nobody can tell whom they mean by it. */
const NOT_IN_TEXTS: RenameSpeakerResult = { generic: true, summaryRewritten: false, global: false }

/** Notes in `change` what it does. */
async function renameEverywhere(id: string, change: NameChange): Promise<RenameSpeakerResult> {
  const { from, to } = change
  const isOne = await isOnePerson(id, from, to)
  const isGlobal = isOne && quietly(() => Object.assign(change.spellings, addSpeakerAlias(from, to)))
  const rename = renamingOf(id, change)
  if (!rename) return NOT_IN_TEXTS

  const summaryRewritten = renameInMinutes(id, notingLines(rename, to, change.lines))
  if (!isOne) return { generic: false, summaryRewritten, global: false }
  // Else transcripts go on being corrected to the wrong spelling.
  quietly(() => removeVocabularyTerm(from))
  change.page = await renamePersonPage(from, to, rename).catch(warn)
  return { generic: false, summaryRewritten, global: isGlobal }
}

/** Null when others are still called so, and nothing tells which of the texts mean them. */
function renamingOf(id: string, { from, to, labels }: NameChange): Rename | null {
  if (!isCalled(id, from)) return renaming(id, from, to)
  const mixedUp = lastNameChange(id, from)
  const isOfThem = Object.keys(mixedUp?.labels ?? {}).some((label) => label in labels)
  if (!mixedUp || !isOfThem || !isOtherName(mixedUp.from, from)) return null
  const rename = renaming(id, mixedUp.from, to)
  const before = linesBefore(mixedUp, (line) => line)
  return (text) => rename(before(text))
}

/** The new name was wrong: everything is as it was before, but for what has been written since. */
async function takeBack(id: string, change: NameChange): Promise<RenameSpeakerResult> {
  const { from, to, labels, spellings, isNewTerm, page } = change
  nameSpeakersAgain(id, labels, to)
  quietly(() => restoreSpeakerAliases(spellings, to))
  if (isNewTerm) quietly(() => removeVocabularyTerm(to))
  if (!GENERIC.test(from)) quietly(() => addVocabularyTerm(from))
  quietly(() => forgetNameChange(id, change))
  if (!isOtherName(to, from)) return NOT_IN_TEXTS

  const hadName = change.lines.some(([, before]) => replaceName(before, to, '', [from]) !== before)
  const isOfOthers = hadName || isCalled(id, to)
  const rename = linesBefore(change, isOfOthers ? (line) => line : renaming(id, to, from))
  const summaryRewritten = renameInMinutes(id, rename)
  if (page) await restorePersonPage(page).catch(warn)
  // Minutes that were written since take the two for one.
  if (isOfOthers && !summaryRewritten) return NOT_IN_TEXTS
  return { generic: false, summaryRewritten, global: Object.keys(spellings).length > 0 }
}

/** Whether somebody has this name in the transcript. */
function isCalled(id: string, name: string): boolean {
  const folder = folderForId(id)
  const segments = parseTranscript(readText(transcriptPath(folder)))
  return applySpeakerNames(folder, segments).some((segment) => displaySpeaker(segment) === name)
}

function isKnownTerm(name: string): boolean {
  return vocabularyItems().some(({ term }) => term.toLowerCase() === name.toLowerCase())
}

/** Whether both name somebody, and not just in other letters. "You" tells who a speaker is, and is nobody's name. */
function isOtherName(from: string, to: string): boolean {
  const areNames = [from, to].every((name) => name !== '' && !GENERIC.test(name))
  return areNames && from.toLowerCase() !== to.toLowerCase()
}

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
  const now = speakerNames(id)
  const folder = folderForId(id)
  const heard = heardSpeakers(folder, parseTranscript(readText(transcriptPath(folder))))
  const labels = [...new Set([...Object.keys(now), ...heard])]
  const changes = labels.map((label) => ({ before: then[label] ?? label, name: now[label] ?? label }))
  // Two who had one name in what the model has read can't be told apart in what it wrote.
  const isClear = ({ before, name }: (typeof changes)[number]) =>
    changes.every((other) => other.before !== before || other.name === name)
  const clear = changes.filter((change) => isOtherName(change.before, change.name) && isClear(change))

  // By way of marks that no text has, since two may have changed names.
  const mark = (position: number) => String.fromCodePoint(0xf0000 + position)
  const renames = clear.map(({ before, name }, position) => {
    const others = [...longerNames(id, before), name]
    return (text: string) => replaceName(text, before, mark(position), others)
  })
  return renamed(minutes, (text) => {
    const marked = renames.reduce((present, rename) => rename(present), text)
    return clear.reduce(
      (present, { name }, position) => present.replaceAll(mark(position), () => name),
      marked,
    )
  })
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

function warn(error: unknown): null {
  console.warn('[speakers] a new name does not hold everywhere:', error)
  return null
}
