// Keeps what Home has loaded, so that it can be drawn at once when the user comes back to it. null means that there was no answer
// yet.

import { create } from 'zustand'
import type { Usage } from '../../src/shared/contract/gateway.ts'
import type { CaptureStats } from '../../src/shared/contract/home.ts'
import type { MeetingListItem } from '../../src/shared/contract/meetings.ts'
import { inOrder } from '../app/late-answers.ts'

interface Known {
  stats: CaptureStats | null
  usage: Usage | null
  /** The newest ones. */
  meetings: MeetingListItem[] | null
  hasShared: boolean | null
  agents: { installed: boolean; connected: boolean } | null
}

export const useLastKnown = create<Known>(() => ({
  stats: null,
  usage: null,
  meetings: null,
  hasShared: null,
  agents: null,
}))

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
