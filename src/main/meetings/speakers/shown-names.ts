// The names that the meeting application showed while people spoke, by the times of their utterances.

import { join } from 'node:path'
import type { TranscriptSegment } from '../../../shared/contract/meetings.ts'
import { list, onlyText, parsedJson, record } from '../../../shared/untrusted.ts'
import { writeJsonAtomicSync } from '../../foundation/atomic-write.ts'
import { readTextFile } from '../../foundation/read-text.ts'
import { rereadChanged } from '../../foundation/reread-changed.ts'
import { existingFolder, folderForId } from '../meeting-folders.ts'

const FILE = 'speakers.json'
const SELF = '_self'

/** Names each utterance after the person whom the meeting application showed as speaking at that time. */
export function mergeSpeakerSidecar(folder: string, segments: TranscriptSegment[]): TranscriptSegment[] {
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
 * The times at which utterances of several channels begin and end. A name says nothing about the channel; for these it is
 * that of the far side, or the user's words would stand under another name.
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

/** The names that the meeting application showed while the user spoke. */
export function shownSelfNames(folder: string): unknown[] {
  return list(speakersIn(folder)[SELF])
}

export function storedSpeakers(id: string): [time: string, name: string][] {
  return Object.entries(speakersIn(folderForId(id))).flatMap(([time, name]) =>
    typeof name === 'string' && name ? [[time, name]] : [],
  )
}

/** Throws when the meeting is gone or can't be written. */
export function storeSpeakers(id: string, names: Map<string, { name: string }>, selfNames: string[]): void {
  const byTime = [...names].map(([time, { name }]) => [time, name])
  const self = selfNames.length > 0 ? [[SELF, selfNames]] : []
  writeJsonAtomicSync(join(existingFolder(id), FILE), Object.fromEntries([...byTime, ...self]))
}

/** The poll of a running meeting asks again and again, for thousands of names in the end. */
const readSpeakers = rereadChanged((path) => record(parsedJson(readTextFile(path))))

/** The names by the times of the utterances. */
function speakersIn(folder: string): Readonly<Record<string, unknown>> {
  try {
    return readSpeakers(join(folder, FILE)) ?? {}
  } catch {
    return {}
  }
}
