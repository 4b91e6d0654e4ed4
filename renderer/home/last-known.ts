// What Home last knew. It outlives the screen, so that a return to Home paints at once; null means "never heard".

import { create } from 'zustand'
import type { CaptureStats, MeetingListItem } from '../../src/shared/contract/meetings.ts'
import type { Usage } from '../../src/shared/contract/settings.ts'
import { inOrder } from '../app/late-answers.ts'

interface Known {
  stats: CaptureStats | null
  usage: Usage | null
  meetings: MeetingListItem[] | null
  hasMeeting: boolean | null
  agents: { installed: boolean; connected: boolean } | null
}

export const useKnown = create<Known>(() => ({
  stats: null,
  usage: null,
  meetings: null,
  hasMeeting: null,
  agents: null,
}))

const begin: { [What in keyof Known]?: ReturnType<typeof inOrder> } = {}

/** Takes an answer of the core; without one, what was known stays. */
export function learn<K extends keyof Known>(what: K, answer: Promise<Known[K]>): void {
  begin[what] ??= inOrder()
  const isInOrder = begin[what]()
  answer.then(
    (value) => isInOrder() && useKnown.setState({ [what]: value }),
    () => {},
  )
}
