// Sending the meeting's notes: with whom they were shared, and who could still get them.

import { create } from 'zustand'
import type { NotesPlan, ShareRecord } from '../../../src/shared/contract/sharing.ts'
import { sourceKeyOf } from '../../../src/shared/knowledge/share-target.ts'
import { inOrder, takeAnswer } from '../../app/late-answers.ts'
import { useApp } from '../../app/store.ts'
import { together } from '../../app/subscriptions.ts'
import { ombrel } from '../../ombrel.ts'

interface Sharing {
  meetingId: string | null
  /** Whether it is shared is known; until then nobody can be asked to share it anew. */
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

/** Keeps up with how a meeting is shared; answers the function that ends it. */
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
    // The notes can go once the minutes are final.
    ombrel.meetings.onSummaryUpdated(({ id }) => id === meetingId && void loadPlan(meetingId)),
  )
  return () => {
    stopListening()
    useSharing.setState(NOTHING_SHARED)
  }
}

/** Opens the dialog when the user asked for it on another screen. */
export function takeShareSeed(meetingId: string): void {
  if (useApp.getState().shareMeetingSeed !== meetingId) return
  useApp.setState({ shareMeetingSeed: null })
  useSharing.setState({ isDialogOpen: true })
}

/** The dialog can have been closed before the core answered it, and another meeting opened. */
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
