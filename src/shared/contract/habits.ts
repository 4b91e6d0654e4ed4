// What the user usually chooses for a meeting.

import type { MeetingType } from './recording.ts'

/** How the last meetings of a series were set up, if they agree. */
export interface MeetingDefaults {
  type?: MeetingType
  language?: string
  /** How many meetings agree. */
  times: number
}

export interface HabitRequests {
  'habits:meetingDefaults': (title: string) => MeetingDefaults | null
}
