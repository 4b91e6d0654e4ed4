// Knows the names of the speakers in a transcript: the names that the user has given them in one meeting, and corrected
// spellings, which count in all meetings.

import { join } from 'node:path'
import type { TranscriptSegment } from '../../../shared/contract/meetings.ts'
import { displaySpeaker } from '../../../shared/meetings/display-speaker.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { type StateFile, stateFile } from '../../foundation/state-file.ts'
import { existingFolder, folderForId } from '../meeting-folders.ts'
import { shownNames, withShownNames } from './shown-names.ts'

/** Labels that a transcript has for people whose name it doesn't know. */
export const PLACEHOLDER_NAME = /^(?:you|others|speaker|audio|mic|system|room|me|你|我|对方|其他人)$/i

type Names = Record<string, string>

/** The names that the user has given the speakers of one meeting, by the labels that its page showed before. */
function namesOf(folder: string): StateFile<Names> {
  return stateFile(() => join(folder, 'speaker-names.json'), onlyNames)
}

/** The right spellings of names that were heard wrongly, by the wrong spelling in lower case. */
const aliases = stateFile(() => dataPath('data', 'speaker-aliases.json'), onlyNames)

/** An object without a prototype, since a label could be any word, such as "constructor". */
function onlyNames(stored: Record<string, unknown>): Names {
  const names = Object.entries(stored).filter(([, name]) => typeof name === 'string')
  return Object.assign(Object.create(null), Object.fromEntries(names))
}

/** Returns the names that the user has given the speakers of a meeting so far. */
export function speakerNames(id: string): Names {
  return namesOf(folderForId(id)).read()
}

/**
 * Adds names to a transcript: those that the meeting application showed, those that the user has given, and corrected
 * spellings. The given segments may be changed.
 */
export function applySpeakerNames(folder: string, heard: TranscriptSegment[]): TranscriptSegment[] {
  const names = namesOf(folder).read()
  const spellings = aliases.read()
  const segments = withShownNames(folder, heard)
  for (const segment of segments) {
    const speaker = nameGiven(names, spellings, displaySpeaker(segment)) || segment.speaker
    const name = speaker || (PLACEHOLDER_NAME.test(segment.channel) ? '' : segment.channel)
    segment.speaker = spellings[name.toLowerCase()] || speaker
  }
  return segments
}

/**
 * Whether a speaker of a meeting may have a wanted name although the transcript has another one. `mayContain` says whether
 * a name can be in the transcript: a corrected spelling only matters where the wrong one was heard.
 */
export function mayBeNamed(
  folder: string,
  isWanted: (name: string) => boolean,
  mayContain: (name: string) => boolean,
): boolean {
  const names = [namesOf(folder).read(), shownNames(folder)].flatMap((known) => Object.values(known))
  const isHeard = (wrong: string) => names.some((name) => name.toLowerCase() === wrong) || mayContain(wrong)
  const spellings = Object.entries(aliases.read())
  return names.some(isWanted) || spellings.some(([wrong, right]) => isWanted(right) && isHeard(wrong))
}

/** Returns the speakers of a meeting as its page would show them if the user had given nobody a name. */
export function heardSpeakers(folder: string, heard: TranscriptSegment[]): string[] {
  const spellings = aliases.read()
  const labels = withShownNames(folder, heard).map(displaySpeaker)
  return [...new Set(labels.map((label) => speltRight(spellings, label)))]
}

/** Returns the people who were expected at a meeting, with the names that they have as speakers now. */
export function withSpeakerNames(folder: string, people: string[]): string[] {
  const names = namesOf(folder).read()
  const spellings = aliases.read()
  return people.map((person) => nameGiven(names, spellings, person) || speltRight(spellings, person))
}

/** Returns names as the user has corrected them for all meetings. */
export function correctedNames(names: string[]): string[] {
  const spellings = aliases.read()
  return names.map((name) => speltRight(spellings, name))
}

function speltRight(spellings: Names, name: string): string {
  return spellings[name.toLowerCase()] || name
}

/**
 * Looks up the name that the user has given a speaker. The user saw the label with its corrected spelling, so that one
 * is looked up as well.
 */
function nameGiven(names: Names, spellings: Names, label: string): string | undefined {
  return names[label] || names[speltRight(spellings, label)]
}

/**
 * Gives a speaker of a meeting another name. Returns the labels that have this name now, each with the name that it had
 * before.
 */
export function nameSpeaker(id: string, from: string, to: string): Names {
  return namesOf(existingFolder(id)).change((names) => {
    const named = Object.keys(names).filter((label) => names[label] === from)
    const labels = named.length > 0 ? named : [from]
    for (const label of labels) names[label] = to
    return Object.fromEntries(labels.map((label) => [label, from]))
  })
}

/** Gives labels back the names that they had before they were changed to `now`. */
export function nameSpeakersAgain(id: string, labels: Names, now: string): void {
  namesOf(existingFolder(id)).change((names) => {
    for (const [label, name] of Object.entries(labels)) if (names[label] === now) names[label] = name
  })
}

/**
 * Corrects the spelling of a name in all meetings. Returns the spellings that have changed as they were before, with an
 * empty text for new ones.
 */
export function addSpeakerAlias(heard: string, name: string): Names {
  return aliases.change((spellings) => {
    const isOld = (spelling: string) => spelling.toLowerCase() === heard.toLowerCase()
    const wrong = Object.keys(spellings).filter((other) => isOld(spellings[other]!))
    const before = [...new Set([...wrong, heard.toLowerCase()])].map((key) => [key, spellings[key] ?? ''])
    for (const [key] of before) spellings[key!] = name
    return Object.fromEntries(before)
  })
}

/** Restores earlier spellings, where they still lead to `name`. */
export function restoreSpeakerAliases(before: Names, name: string): void {
  if (Object.keys(before).length === 0) return
  aliases.change((spellings) => {
    for (const [heard, spelling] of Object.entries(before)) {
      if (spellings[heard] !== name) continue
      if (spelling) spellings[heard] = spelling
      else delete spellings[heard]
    }
  })
}
