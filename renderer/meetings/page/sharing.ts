// Knows with whom the notes of the meeting are shared, and to whom they could still be sent.

import { create } from 'zustand'
import type { NotesPlan } from '../../../src/shared/contract/notes.ts'
import type { ShareRecord } from '../../../src/shared/contract/share.ts'
import { sourceKeyOf } from '../../../src/shared/knowledge/share-target.ts'
import { inOrder, takeAnswer } from '../../app/late-answers.ts'
import { useApp } from '../../app/store.ts'
import { together } from '../../app/subscriptions.ts'
import { ombrel } from '../../ombrel.ts'

interface Sharing {
  meetingId: string | null
  /** Whether the core has told if the meeting is shared. Until then, the dialog doesn't open. */
  isKnown: boolean
  share: ShareRecord | null
  plan: NotesPlan | null
  isDialogOpen: boolean
}

const NOTHING_SHARED: Sharing = {
  meetingId: null,
  isKnown: false,
  share: null,
  plan: null,
  isDialogOpen: false,
}

export const useSharing = create<Sharing>(() => NOTHING_SHARED)

/** Follows how a meeting is shared. Returns the function that ends this. */
export function followSharing(meetingId: string): () => void {
  useSharing.setState({ ...NOTHING_SHARED, meetingId })
  const dropStatus = takeAnswer(
    ombrel.share.status(sourceKeyOf({ kind: 'meeting', id: meetingId })),
    (share) => change(meetingId, { share, isKnown: true }),
    () => change(meetingId, { isKnown: true }),
  )
  void loadPlan(meetingId)
  const stopListening = together(
    ombrel.notes.onSent((sent) => {
      if (sent.meetingId !== meetingId) return
      if (sent.record) {
        dropStatus()
        change(meetingId, { share: sent.record, isKnown: true })
      }
      void loadPlan(meetingId)
    }),
    // The notes can only be sent once the summary is finished.
    ombrel.meetings.onSummaryUpdated(({ id }) => id === meetingId && void loadPlan(meetingId)),
  )
  return () => {
    stopListening()
    useSharing.setState(NOTHING_SHARED)
  }
}

/** Opens the dialog if the user has pressed "share" for this meeting on another screen. */
export function takeShareSeed(meetingId: string): void {
  if (useApp.getState().shareMeetingSeed !== meetingId) return
  useApp.setState({ shareMeetingSeed: null })
  useSharing.setState({ isDialogOpen: true })
}

/** Records what the dialog has done, unless the page shows another meeting by now. */
export function takeShare(meetingId: string, share: ShareRecord | null): void {
  change(meetingId, { share })
  void loadPlan(meetingId)
}

export async function dismissOffer(meetingId: string): Promise<void> {
  await ombrel.notes.dismiss(meetingId).catch(() => {})
  await loadPlan(meetingId)
}

const begin = inOrder()

async function loadPlan(meetingId: string) {
  const isInOrder = begin()
  const plan = await ombrel.notes.plan(meetingId).catch(() => null)
  if (plan && isInOrder()) change(meetingId, { plan })
}

function change(meetingId: string, changes: Partial<Sharing>) {
  if (useSharing.getState().meetingId === meetingId) useSharing.setState(changes)
}
