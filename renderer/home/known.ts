// What Home last knew. It outlives the screen, so that a return to Home paints at once; null means "never heard".

import { create } from 'zustand'
import type { CaptureStats, MeetingListItem, OpenAction } from '../../src/shared/contract/meetings.ts'
import type { Usage } from '../../src/shared/contract/settings.ts'

interface Known {
  stats: CaptureStats | null
  usage: Usage | null
  commitments: OpenAction[] | null
  meetings: MeetingListItem[] | null
  hasMeeting: boolean | null
  agents: { installed: boolean; connected: boolean } | null
}

export const useKnown = create<Known>(() => ({
  stats: null,
  usage: null,
  commitments: null,
  meetings: null,
  hasMeeting: null,
  agents: null,
}))

/** Takes an answer of the core; without one, what was known stays. */
export function learn<K extends keyof Known>(what: K, answer: Promise<Known[K]>): void {
  answer.then(
    (value) => useKnown.setState({ [what]: value }),
    () => {},
  )
}
