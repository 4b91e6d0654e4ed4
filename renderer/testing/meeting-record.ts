import type { MeetingRecord } from '../../src/shared/contract/meetings.ts'

/** Returns a finished meeting of half an hour, with the given changes. */
export function meetingRecord(changes: Partial<MeetingRecord> = {}): MeetingRecord {
  return {
    id: '2026-09-29/09-05-00_harbour',
    title: 'Harbour pilot',
    startedAt: '2026-09-29T09:05:00',
    endedAt: '2026-09-29T09:35:00',
    status: 'closed',
    participants: [],
    folder: '',
    hasTranscript: true,
    summaryState: 'none',
    actionItems: [],
    waitingOn: [],
    followUps: [],
    remember: [],
    segments: [],
    transcriptRaw: '',
    ...changes,
  }
}
