// Who speaks in a transcript: the names that the user gave the speakers of a meeting, and the spellings that hold in all
// meetings, past and to come.

import { join } from 'node:path'
import type { TranscriptSegment } from '../../shared/contract/meetings.ts'
import { displaySpeaker } from '../../shared/display-speaker.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { type StateFile, stateFile } from '../foundation/state-file.ts'
import { existingFolder, folderForId } from './meeting-folders.ts'
import { mergeSpeakerSidecar } from './speaker-sidecar.ts'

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
  const segments = mergeSpeakerSidecar(folder, heard)
  for (const segment of segments) segment.speaker = names[displaySpeaker(segment)] || segment.speaker
  return spellNamesRight(segments)
}

/** The people who were expected at a meeting, under the names that its speakers have now. */
export function withSpeakerNames(folder: string, people: string[]): string[] {
  const names = namesOf(folder).read()
  const spellings = aliases.read()
  return people.map((person) => names[person] || spellings[person.toLowerCase()] || person)
}

/** Spells names right that were heard wrongly before; changes the segments themselves. */
function spellNamesRight(segments: TranscriptSegment[]): TranscriptSegment[] {
  const spellings = aliases.read()
  for (const segment of segments) {
    const heard = segment.speaker || (GENERIC.test(segment.channel) ? '' : segment.channel)
    segment.speaker = spellings[heard.toLowerCase()] || segment.speaker
  }
  return segments
}

/** Calls a speaker of a meeting by another name. */
export function nameSpeaker(id: string, from: string, to: string): void {
  namesOf(existingFolder(id)).change((names) => {
    const labels = Object.keys(names).filter((label) => names[label] === from)
    for (const label of labels.length > 0 ? labels : [from]) names[label] = to
  })
}

/** Has a name that was heard wrongly spelt right in all meetings. */
export function addSpeakerAlias(heard: string, name: string): void {
  aliases.change((spellings) => {
    for (const [other, spelling] of Object.entries(spellings)) {
      if (spelling.toLowerCase() === heard.toLowerCase()) spellings[other] = name
    }
    spellings[heard.toLowerCase()] = name
  })
}
