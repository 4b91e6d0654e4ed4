// Who speaks in a transcript: the names that the user gave the speakers of a meeting, and the spellings that hold in all
// meetings, past and to come.

import { join } from 'node:path'
import type { TranscriptSegment } from '../../../shared/contract/meetings.ts'
import { displaySpeaker } from '../../../shared/meetings/display-speaker.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { type StateFile, stateFile } from '../../foundation/state-file.ts'
import { existingFolder, folderForId } from '../meeting-folders.ts'
import { mergeSpeakerSidecar } from './shown-names.ts'

/** What a transcript calls somebody whose name it doesn't know. */
export const GENERIC = /^(?:you|others|speaker|audio|mic|system|room|me|我|对方|其他人)$/i

type Names = Record<string, string>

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

/** Names the speakers of a meeting as its application showed them and as the user did. The segments may change. */
export function applySpeakerNames(folder: string, heard: TranscriptSegment[]): TranscriptSegment[] {
  const names = namesOf(folder).read()
  const spellings = aliases.read()
  const segments = mergeSpeakerSidecar(folder, heard)
  for (const segment of segments) {
    const speaker = nameGiven(names, spellings, displaySpeaker(segment)) || segment.speaker
    const name = speaker || (GENERIC.test(segment.channel) ? '' : segment.channel)
    segment.speaker = spellings[name.toLowerCase()] || speaker
  }
  return segments
}

/** Who speaks in a meeting, as its page would show them had the user named nobody. */
export function heardSpeakers(folder: string, heard: TranscriptSegment[]): string[] {
  const spellings = aliases.read()
  const labels = mergeSpeakerSidecar(folder, heard).map(displaySpeaker)
  return [...new Set(labels.map((label) => speltRight(spellings, label)))]
}

/** The people who were expected at a meeting, under the names that its speakers have now. */
export function withSpeakerNames(folder: string, people: string[]): string[] {
  const names = namesOf(folder).read()
  const spellings = aliases.read()
  return people.map((person) => nameGiven(names, spellings, person) || speltRight(spellings, person))
}

function speltRight(spellings: Names, name: string): string {
  return spellings[name.toLowerCase()] || name
}

/** The user names a speaker as the page shows them: by then a name that was heard wrongly is spelt right. */
function nameGiven(names: Names, spellings: Names, label: string): string | undefined {
  return names[label] || names[speltRight(spellings, label)]
}

/** Calls a speaker of a meeting by another name; answers the labels that have it now, with the names they had. */
export function nameSpeaker(id: string, from: string, to: string): Names {
  return namesOf(existingFolder(id)).change((names) => {
    const named = Object.keys(names).filter((label) => names[label] === from)
    const labels = named.length > 0 ? named : [from]
    for (const label of labels) names[label] = to
    return Object.fromEntries(labels.map((label) => [label, from]))
  })
}

/** Gives labels back the names that they had before they were called `now`. */
export function nameSpeakersAgain(id: string, labels: Names, now: string): void {
  namesOf(existingFolder(id)).change((names) => {
    for (const [label, name] of Object.entries(labels)) if (names[label] === now) names[label] = name
  })
}

/** Has a name that was heard wrongly spelt right in all meetings; answers what it has changed, with an empty text for new ones. */
export function addSpeakerAlias(heard: string, name: string): Names {
  return aliases.change((spellings) => {
    const isOld = (spelling: string) => spelling.toLowerCase() === heard.toLowerCase()
    const wrong = Object.keys(spellings).filter((other) => isOld(spellings[other]!))
    const before = [...new Set([...wrong, heard.toLowerCase()])].map((key) => [key, spellings[key] ?? ''])
    for (const [key] of before) spellings[key!] = name
    return Object.fromEntries(before)
  })
}

/** Takes spellings back that have led to `name` since. */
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
