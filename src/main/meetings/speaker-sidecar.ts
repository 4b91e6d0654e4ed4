import { join } from 'node:path'
import type { TranscriptSegment } from '../../shared/contract/meetings.ts'
import { list, onlyText, record } from '../../shared/untrusted.ts'
import { readJson } from '../foundation/read-text.ts'

/** Names each utterance after the person whom the meeting application showed as speaking at that time. */
export function mergeSpeakerSidecar(folder: string, segments: TranscriptSegment[]): TranscriptSegment[] {
  const names = speakersIn(folder)
  return segments.map((segment) => {
    const speaker = onlyText(names[segment.time ?? ''])
    return speaker ? { ...segment, speaker } : segment
  })
}

/** The names that the meeting application showed while the user spoke. */
export function shownSelfNames(folder: string): unknown[] {
  return list(speakersIn(folder)._self)
}

/** The names by the times of the utterances. */
function speakersIn(folder: string): Record<string, unknown> {
  return record(readJson(join(folder, 'speakers.json')))
}
