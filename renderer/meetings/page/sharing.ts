// Sending the meeting's notes: with whom they were shared, and who could still get them.

import type { ComponentType } from 'react'
import { create } from 'zustand'
import type { NotesPlan, ShareRecord } from '../../../src/shared/contract/sharing.ts'
import { useApp } from '../../app/store.ts'
import { ombrel } from '../../ombrel.ts'

export interface SharingParts {
  /** Sends the recap and manages who has it. */
  Dialog: ComponentType<{
    target: { kind: 'meeting'; id: string }
    title: string
    existing: ShareRecord | null
    onClose: () => void
    onDone: (record: ShareRecord) => void
  }>
  /** Offers to send the notes, or says who has them. */
  Offer: ComponentType<{
    plan: NotesPlan | null
    share: ShareRecord | null
    onReview: () => void
    onDismiss: () => void
  }>
}

/** Whoever builds them gives them to the page here; until then nothing on the page offers to share. */
export const SHARING: Partial<SharingParts> = {}

interface Sharing {
  meetingId: string | null
  share: ShareRecord | null
  plan: NotesPlan | null
  isDialogOpen: boolean
}

const NOTHING_SHARED: Sharing = { meetingId: null, share: null, plan: null, isDialogOpen: false }

export const useSharing = create<Sharing>(() => NOTHING_SHARED)

/** Keeps up with how a meeting is shared; answers the function that ends it. */
export function followSharing(meetingId: string): () => void {
  useSharing.setState({ ...NOTHING_SHARED, meetingId })
  ombrel.share.status(`meeting:${meetingId}`).then(
    (share) => change(meetingId, { share }),
    () => {},
  )
  void loadPlan(meetingId)
  const end = ombrel.notes.onSent((sent) => {
    if (sent.meetingId !== meetingId) return
    if (sent.record) change(meetingId, { share: sent.record })
    void loadPlan(meetingId)
  })
  return () => {
    end()
    useSharing.setState(NOTHING_SHARED)
  }
}

/** Opens the dialog when the user asked for it on another screen. */
export function takeShareSeed(meetingId: string): void {
  if (useApp.getState().shareMeetingSeed !== meetingId) return
  useApp.setState({ shareMeetingSeed: null })
  useSharing.setState({ isDialogOpen: true })
}

export async function dismissOffer(meetingId: string): Promise<void> {
  await ombrel.notes.dismiss(meetingId).catch(() => {})
  await loadPlan(meetingId)
}

async function loadPlan(meetingId: string) {
  const plan = await ombrel.notes.plan(meetingId).catch(() => null)
  if (plan) change(meetingId, { plan })
}

function change(meetingId: string, changes: Partial<Sharing>) {
  if (useSharing.getState().meetingId === meetingId) useSharing.setState(changes)
}
