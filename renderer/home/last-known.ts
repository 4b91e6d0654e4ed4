// Keeps what Home has loaded, so that it can be drawn at once when the user comes back to it. null means that there was no answer
// yet.

import { create } from 'zustand'
import type { Usage } from '../../src/shared/contract/gateway.ts'
import type { CaptureStats } from '../../src/shared/contract/home.ts'
import type { MeetingListItem } from '../../src/shared/contract/meetings.ts'
import { createKnownList } from '../app/known-list.ts'
import { inOrder } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'

interface Known {
  stats: CaptureStats | null
  usage: Usage | null
  hasShared: boolean | null
  agents: { installed: boolean; connected: boolean } | null
  accessibility: 'granted' | 'denied' | null
  lacksInputMonitoring: boolean | null
}

export const useLastKnown = create<Known>(() => ({
  stats: null,
  usage: null,
  hasShared: null,
  agents: null,
  accessibility: null,
  lacksInputMonitoring: null,
}))

const MEETINGS_SHOWN = 5

export const newestMeetings = createKnownList<MeetingListItem>({
  list: () => ombrel.meetings.list(MEETINGS_SHOWN),
  onChanged: ombrel.meetings.onSummaryUpdated,
})

const begin: { [What in keyof Known]?: ReturnType<typeof inOrder> } = {}

/** Stores the core's answer. If the request fails, the last known value stays. */
export function keepAnswer<K extends keyof Known>(what: K, answer: Promise<Known[K]>): void {
  begin[what] ??= inOrder()
  const isInOrder = begin[what]()
  answer.then(
    (value) => isInOrder() && useLastKnown.setState({ [what]: value }),
    () => {},
  )
}
