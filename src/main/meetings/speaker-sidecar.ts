import { join } from 'node:path'
import type { TranscriptSegment } from '../../shared/contract/meetings.ts'
import { onlyText, record } from '../../shared/untrusted.ts'
import { readJson } from '../foundation/read-text.ts'

/** Names each utterance after the person whom the meeting application showed as speaking at that time. */
export function mergeSpeakerSidecar(folder: string, segments: TranscriptSegment[]): TranscriptSegment[] {
  const names = record(readJson(join(folder, 'speakers.json')))
  return segments.map((segment) => {
    const speaker = onlyText(names[segment.time ?? ''])
    return speaker ? { ...segment, speaker } : segment
  })
}
