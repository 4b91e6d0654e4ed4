// Knows to whom the notes of the open meeting could be sent, and whether to offer it.

import { create } from 'zustand'
import type { NotesPlan } from '../../../src/shared/contract/notes.ts'
import { inOrder } from '../../app/late-answers.ts'
import { together } from '../../app/subscriptions.ts'
import { ombrel } from '../../ombrel.ts'

interface OpenPlan {
  meetingId: string | null
  plan: NotesPlan | null
}

export const useNotesPlan = create<OpenPlan>(() => ({ meetingId: null, plan: null }))

/** Follows the plan of a meeting. Returns the function that ends this. */
export function followPlan(meetingId: string): () => void {
  useNotesPlan.setState({ meetingId, plan: null })
  void loadPlan(meetingId)
  return together(
    ombrel.notes.onSent((sent) => sent.meetingId === meetingId && void loadPlan(meetingId)),
    // The notes can only be sent once the summary is finished.
    ombrel.meetings.onSummaryUpdated(({ id }) => id === meetingId && void loadPlan(meetingId)),
  )
}

export async function dismissOffer(meetingId: string): Promise<void> {
  await ombrel.notes.dismiss(meetingId).catch(() => {})
  await loadPlan(meetingId)
}

const begin = inOrder()

export async function loadPlan(meetingId: string): Promise<void> {
  const isInOrder = begin()
  const plan = await ombrel.notes.plan(meetingId).catch(() => null)
  if (plan && isInOrder() && useNotesPlan.getState().meetingId === meetingId) useNotesPlan.setState({ plan })
}
