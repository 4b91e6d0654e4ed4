// The transcript of the running meeting, which the poll asks for more often than it grows.

import { readFileSync } from 'node:fs'
import type { TranscriptSegment } from '../../shared/contract/meetings.ts'
import { rereadChanged } from '../foundation/reread-changed.ts'
import { folderForId } from '../meetings/meeting-folders.ts'
import { parseTranscript, transcriptPath } from '../meetings/transcript.ts'

const segmentsIn = rereadChanged((path) => parseTranscript(readFileSync(path, 'utf8')))

/** The caller may change the segments. An unreadable transcript has none. */
export function readSegments(id: string): TranscriptSegment[] {
  try {
    return (segmentsIn(transcriptPath(folderForId(id))) ?? []).map((segment) => ({ ...segment }))
  } catch {
    return []
  }
}
