// Starts and ends a meeting in the application that is measured.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { transcript } from './make-meetings.ts'
import { type Subject, windowShows } from './subject.ts'

/** Replaces the transcript of a meeting with one of `blocks` blocks. */
export function writeTranscript({ home }: Subject, id: string, blocks: number): void {
  writeFileSync(join(home, '.ombrel', 'data', 'note-taking', id, 'transcript.md'), transcript(0, blocks))
}

/** Starts a meeting, waits for its live window, and returns the id of the meeting. */
export async function startMeeting(subject: Subject): Promise<string> {
  const { sessionId } = await subject.run<{ sessionId: string }>(`
    await ombrel.settings.setRecordingConsent({ consentNotice: false })
    return ombrel.recording.start({})`)
  await subject.tab.until(windowShows('section', 'live'))
  return sessionId
}

/** Ends a meeting, and waits for its summary. If Ombrel had to quit before that, it would ask the user and stay open. */
export function endMeeting({ run }: Subject, id: string): Promise<void> {
  return run(`
    await ombrel.recording.stop(${JSON.stringify(id)})
    await ombrel.meetings.ensureFinalize(${JSON.stringify(id)})`)
}
