// The transcript of the running meeting. The poll asks for it more often than it grows, so the file is read only when
// it has changed.

import { readFileSync, statSync } from 'node:fs'
import type { TranscriptSegment } from '../../shared/contract/meetings.ts'
import { folderForId } from '../meetings/meeting-folders.ts'
import { parseTranscript, transcriptPath } from '../meetings/transcript.ts'

let lastRead: { version: string; segments: TranscriptSegment[] } | null = null

/** The caller may change the segments. An unreadable transcript has none. */
export function readSegments(id: string): TranscriptSegment[] {
  try {
    const path = transcriptPath(folderForId(id))
    const { ino, size, mtimeMs } = statSync(path)
    const version = `${path} ${ino} ${size} ${mtimeMs}`
    if (lastRead?.version !== version) {
      lastRead = { version, segments: parseTranscript(readFileSync(path, 'utf8')) }
    }
    return lastRead.segments.map((segment) => ({ ...segment }))
  } catch {
    return []
  }
}
