// Gives a speaker another name when the user asks for it. The new name is used in the meeting and its summary. When it
// only corrects a spelling, it is used in all meetings and on the person's page, too.

import type { RenameSpeakerResult } from '../../shared/contract/meetings.ts'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { displaySpeaker } from '../../shared/meetings/display-speaker.ts'
import { createHook } from '../foundation/hook.ts'
import { readText } from '../foundation/read-text.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { replaceName } from '../knowledge/name-spelling.ts'
import { renamePersonPage, restorePersonPage } from '../knowledge/people-and-projects/entity-page.ts'
import { addVocabularyTerm, removeVocabularyTerm, vocabularyItems } from '../knowledge/vocabulary.ts'
import { folderForId } from './meeting-folders.ts'
import {
  forgetNameChange,
  lastNameChange,
  linesBefore,
  type NameChange,
  type Rename,
  recordingLines,
  saveNameChange,
} from './speakers/name-changes.ts'
import { isOnePerson, longerNames } from './speakers/namesakes.ts'
import {
  addSpeakerAlias,
  applySpeakerNames,
  heardSpeakers,
  nameSpeaker,
  nameSpeakersAgain,
  PLACEHOLDER_NAME,
  restoreSpeakerAliases,
  speakerNames,
} from './speakers/speaker-names.ts'
import { renameOnPage, writeSummaryOnPage } from './summary/summary-block.ts'
import { type StoredSummary, sectionsOf, summaryFile } from './summary/summary-file.ts'
import { parseTranscript, transcriptPath } from './transcript.ts'

const NAME_CHARS = 60

/** Called when a new name has changed the words of a meeting's action items. Each old key comes with the new one. */
export const actionsReworded = createHook<[id: string, keys: Map<string, string>]>()

/** Called when somebody in a meeting has got another name. `rename` corrects a text that was made from its summary. */
export const speakerRenamed = createHook<[id: string, rename: Rename]>()

export async function renameSpeaker(id: string, from: string, to: string): Promise<RenameSpeakerResult> {
  const heard = from.trim()
  const name = to.trim().slice(0, NAME_CHARS)
  const names = speakerNames(id)
  const earlier = lastNameChange(id, heard, name)
  const stillHolds = Object.keys(earlier?.labels ?? {}).some((label) => names[label] === heard)
  if (earlier && stillHolds) return takeBack(id, earlier)

  const isNewTerm = !isKnownTerm(name)
  const labels = nameSpeaker(id, heard, name)
  if (!PLACEHOLDER_NAME.test(name)) quietly(() => addVocabularyTerm(name))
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
  quietly(() => saveNameChange(id, change))
  return result
}

/** The result when the summary doesn't contain the name, or when nobody can tell whom it means there. */
const NOT_IN_TEXTS: RenameSpeakerResult = {
  isOnlyInTranscript: true,
  isInSummary: false,
  isEverywhere: false,
}

/** Replaces the name wherever it is used, and records in `change` what it has changed. */
async function renameEverywhere(id: string, change: NameChange): Promise<RenameSpeakerResult> {
  const { from, to } = change
  const isOne = await isOnePerson(id, from, to)
  const isGlobal = isOne && quietly(() => Object.assign(change.spellings, addSpeakerAlias(from, to))) !== null
  const rename = renamingOf(id, change)
  if (!rename) return NOT_IN_TEXTS

  const isInSummary = renameInTexts(id, recordingLines(rename, to, change.lines))
  if (!isOne) return { isOnlyInTranscript: false, isInSummary, isEverywhere: false }
  // If the wrong spelling stayed in the vocabulary, transcripts would still be corrected to it.
  quietly(() => removeVocabularyTerm(from))
  change.page = await quietly(() => renamePersonPage(from, to, rename))
  return { isOnlyInTranscript: false, isInSummary, isEverywhere: isGlobal }
}

/**
 * Returns how to replace the name in texts, or null when another speaker still has the old name and nothing tells which
 * texts mean whom.
 */
function renamingOf(id: string, { from, to, labels }: NameChange): Rename | null {
  if (!isCalled(id, from)) return renaming(id, from, to)
  const mixedUp = lastNameChange(id, from)
  const isOfThem = Object.keys(mixedUp?.labels ?? {}).some((label) => label in labels)
  if (!mixedUp || !isOfThem || !isOtherName(mixedUp.from, from)) return null
  const rename = renaming(id, mixedUp.from, to)
  const before = linesBefore(mixedUp, (line) => line)
  return (text) => rename(before(text))
}

/**
 * Takes back an earlier change, since the new name was wrong. Everything gets its old text, except for what has been
 * written since.
 */
async function takeBack(id: string, change: NameChange): Promise<RenameSpeakerResult> {
  const { from, to, labels, spellings, isNewTerm, page } = change
  nameSpeakersAgain(id, labels, to)
  quietly(() => restoreSpeakerAliases(spellings, to))
  if (isNewTerm) quietly(() => removeVocabularyTerm(to))
  if (!PLACEHOLDER_NAME.test(from)) quietly(() => addVocabularyTerm(from))
  quietly(() => forgetNameChange(id, change))
  if (!isOtherName(to, from)) return NOT_IN_TEXTS

  const hadName = change.lines.some(([, before]) => replaceName(before, to, '', [from]) !== before)
  const isOfOthers = hadName || isCalled(id, to)
  const rename = linesBefore(change, isOfOthers ? (line) => line : renaming(id, to, from))
  const isInSummary = renameInTexts(id, rename)
  if (page) await quietly(() => restorePersonPage(page))
  // A summary that was written since then takes the two people for one.
  if (isOfOthers && !isInSummary) return NOT_IN_TEXTS
  return { isOnlyInTranscript: false, isInSummary, isEverywhere: Object.keys(spellings).length > 0 }
}

/** Whether a speaker in the transcript has this name. */
function isCalled(id: string, name: string): boolean {
  const folder = folderForId(id)
  const segments = parseTranscript(readText(transcriptPath(folder)))
  return applySpeakerNames(folder, segments).some((segment) => displaySpeaker(segment) === name)
}

function isKnownTerm(name: string): boolean {
  return vocabularyItems().some(({ term }) => term.toLowerCase() === name.toLowerCase())
}

/** Whether both are names, and differ in more than capital letters. Labels such as "You" aren't names. */
function isOtherName(from: string, to: string): boolean {
  const areNames = [from, to].every((name) => name !== '' && !PLACEHOLDER_NAME.test(name))
  return areNames && from.toLowerCase() !== to.toLowerCase()
}

/**
 * Returns a function that replaces a name in texts about a meeting and leaves longer names of others alone, such as
 * "Tom Lee" beside "Tom".
 */
function renaming(id: string, from: string, to: string): Rename {
  const others = longerNames(id, from)
  return (text) => replaceName(text, from, to, others)
}

/** Replaces names in the summary and in what was made from it. Returns true if the summary has changed. */
function renameInTexts(id: string, rename: Rename): boolean {
  const isInSummary = renameInSummary(id, rename)
  speakerRenamed.emit(id, rename)
  return isInSummary
}

/** Replaces names in the stored summary and on the meeting's page. Returns true if the summary has changed. */
function renameInSummary(id: string, rename: Rename): boolean {
  const file = summaryFile(folderForId(id))
  const stored = file.read()
  const present = renamed(stored, rename)
  if (JSON.stringify(present) === JSON.stringify(stored)) return false

  file.write({ ...present, renamedAt: new Date().toISOString() })
  actionsReworded.emit(id, newKeys(stored, present))
  quietly(() => renameOnPage(id, rename))
  void quietly(() => writeSummaryOnPage(id, sectionsOf(present)))
  return true
}

/**
 * Updates the names in a summary that a model has just written. While it was working, the user may have renamed
 * speakers; `then` are the names at its beginning.
 */
export function renameSince<Summary extends object>(
  id: string,
  then: Record<string, string>,
  summary: Summary,
): Summary {
  const now = speakerNames(id)
  const folder = folderForId(id)
  const heard = heardSpeakers(folder, parseTranscript(readText(transcriptPath(folder))))
  const labels = [...new Set([...Object.keys(now), ...heard])]
  const changes = labels.map((label) => ({ before: then[label] ?? label, name: now[label] ?? label }))
  // Two people who had the same name in the text that the model has read can't be told apart in its summary.
  const isClear = ({ before, name }: (typeof changes)[number]) =>
    changes.every((other) => other.before !== before || other.name === name)
  const clear = changes.filter((change) => isOtherName(change.before, change.name) && isClear(change))

  // Each name is first replaced by a character that no text contains, since two people may have swapped names.
  const mark = (position: number) => String.fromCodePoint(0xf0000 + position)
  const renames = clear.map(({ before, name }, position) => {
    const others = [...longerNames(id, before), name]
    return (text: string) => replaceName(text, before, mark(position), others)
  })
  return renamed(summary, (text) => {
    const marked = renames.reduce((present, rename) => rename(present), text)
    return clear.reduce(
      (present, { name }, position) => present.replaceAll(mark(position), () => name),
      marked,
    )
  })
}

const REWRITTEN = ['summary', 'actionItems', 'waitingOn', 'followUps', 'remember']

function renamed<Summary extends object>(summary: Summary, rename: Rename): Summary {
  const fields = Object.entries(summary).filter(([field]) => REWRITTEN.includes(field))
  const present = fields.map(([field, value]) => [field, renameIn(value, rename)])
  return { ...summary, ...Object.fromEntries(present) }
}

function renameIn(value: unknown, rename: Rename): unknown {
  if (typeof value === 'string') return rename(value)
  return Array.isArray(value) ? value.map((item) => renameIn(item, rename)) : value
}

/** Returns the old key of each item with its new one. Both summaries have the same items in the same order. */
function newKeys(before: StoredSummary, after: StoredSummary): Map<string, string> {
  const reworded = itemsOf(after)
  return new Map(itemsOf(before).map((item, position) => [itemKey(item), itemKey(reworded[position]!)]))
}

function itemsOf(stored: StoredSummary): string[] {
  const { actionItems, waitingOn, followUps } = sectionsOf(stored)
  return [...actionItems, ...waitingOn, ...followUps]
}

/** Does a step that may fail without consequences: the speaker has already got the new name in the meeting. */
const quietly = <Result>(work: () => Result) =>
  tryOrLog('[speakers] a new name does not hold everywhere', work)
