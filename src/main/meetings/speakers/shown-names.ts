// Stores who spoke each utterance, as the meeting application showed it. The names are stored by the times of the
// utterances.

import { join } from 'node:path'
import type { TranscriptSegment } from '../../../shared/contract/meetings.ts'
import { list, onlyText, parsedJson, record } from '../../../shared/untrusted.ts'
import { writeJsonAtomicSync } from '../../foundation/atomic-write.ts'
import { readTextFile } from '../../foundation/read-text.ts'
import { rereadChanged } from '../../foundation/reread-changed.ts'
import { existingFolder, folderForId } from '../meeting-folders.ts'

const FILE = 'speakers.json'
const SELF = '_self'

/** Adds to each utterance the name that the meeting application showed at that time. */
export function withShownNames(folder: string, segments: TranscriptSegment[]): TranscriptSegment[] {
  const names = speakersIn(folder)
  if (Object.keys(names).length === 0) return segments
  const shared = sharedTimes(segments)
  return segments.map((segment) => {
    const { time = '', channel } = segment
    const speaker = shared.has(time) && channel !== 'system' ? undefined : onlyText(names[time])
    return speaker ? { ...segment, speaker } : segment
  })
}

/**
 * Returns the times that utterances on several channels have in common. A stored name doesn't say to which channel it
 * belongs. For these times it counts for the other people on the call only, or the user's words would get somebody
 * else's name.
 */
export function sharedTimes(segments: TranscriptSegment[]): Set<string> {
  const channels = new Map<string, string>()
  const shared = new Set<string>()
  for (const { time, channel } of segments) {
    if (!time) continue
    if ((channels.get(time) ?? channel) !== channel) shared.add(time)
    channels.set(time, channel)
  }
  return shared
}

/** Returns the names that the meeting application showed while the user was speaking. */
export function shownSelfNames(folder: string): unknown[] {
  return list(speakersIn(folder)[SELF])
}

export function storedSpeakers(id: string): [time: string, name: string][] {
  return Object.entries(shownNames(folderForId(id)))
}

/** Returns the names by the times of their utterances. */
export function shownNames(folder: string): Record<string, string> {
  const names = Object.entries(speakersIn(folder))
  return Object.fromEntries(names.filter((entry): entry is [string, string] => !!onlyText(entry[1])))
}

/** Throws when the meeting has been deleted or its folder can't be written. */
export function storeSpeakers(id: string, names: Map<string, { name: string }>, selfNames: string[]): void {
  const byTime = [...names].map(([time, { name }]) => [time, name])
  const self = selfNames.length > 0 ? [[SELF, selfNames]] : []
  writeJsonAtomicSync(join(existingFolder(id), FILE), Object.fromEntries([...byTime, ...self]))
}

/**
 * Parses the file only when it has changed, since the poll of a running meeting reads it again and again, with
 * thousands of names in the end.
 */
const readSpeakers = rereadChanged((path) => record(parsedJson(readTextFile(path))))

/** Returns what the file contains: the names by the times of their utterances, and those of the user. */
function speakersIn(folder: string): Readonly<Record<string, unknown>> {
  try {
    return readSpeakers(join(folder, FILE)) ?? {}
  } catch {
    return {}
  }
}
