// The transcript of the running meeting. Each poll reads it, so the file is parsed again only when it has changed.

import { readFileSync } from 'node:fs'
import type { TranscriptSegment } from '../../shared/contract/meetings.ts'
import { rereadChanged } from '../foundation/reread-changed.ts'
import { folderForId } from '../meetings/meeting-folders.ts'
import { parseTranscript, transcriptPath } from '../meetings/transcript.ts'

const segmentsIn = rereadChanged((path) => parseTranscript(readFileSync(path, 'utf8')))

/** Returns copies, which the caller may change. An unreadable transcript has no segments. */
export function readSegments(id: string): TranscriptSegment[] {
  try {
    return (segmentsIn(transcriptPath(folderForId(id))) ?? []).map((segment) => ({ ...segment }))
  } catch {
    return []
  }
}
