// Reads the list of meetings, and deletes meetings. The list is kept when the user leaves the screen, so that it is shown at once
// the next time.

import { create } from 'zustand'
import type { MeetingListItem } from '../../src/shared/contract/meetings.ts'
import { inTime } from '../../src/shared/in-time.ts'
import { newestOnly } from '../app/late-answers.ts'
import { together } from '../app/subscriptions.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { stopSharingIfWanted } from '../sharing/stop-sharing.ts'
import { languageNow } from '../ui/language.ts'
import { DELETION_TEXTS } from './deletion-texts.ts'
import { forgetMeeting } from './meeting-cache.ts'
import { forgetEdits } from './unsaved-edits.ts'

/** The first time, this many meetings are read before all others, so that the list is shown sooner. */
const NEWEST = 200
const LOAD_TIMEOUT_MS = 10_000

interface KnownMeetings {
  /** Null until the list was read. */
  meetings: MeetingListItem[] | null
  hasFailed: boolean
  /** The meeting whose row asks whether it should be deleted. */
  askedToDelete: string | null
  /** The meeting that is being deleted. */
  deleting: string | null
  /**
   * The meeting whose row gets the focus when the user returns to the list: the one that was open, or the next if it was deleted.
   */
  returnTo: string | null
}

export const useMeetings = create<KnownMeetings>(() => ({
  meetings: null,
  hasFailed: false,
  askedToDelete: null,
  deleting: null,
  returnTo: null,
}))

/** Keeps the list up to date while it is shown. Returns the function that ends this. */
export function followMeetings(): () => void {
  useMeetings.setState({ askedToDelete: null })
  const load = () => void loadMeetings()
  return together(ombrel.meetings.onSummaryUpdated(load), ombrel.notes.onSent(load))
}

const begin = newestOnly()

export async function loadMeetings(): Promise<void> {
  const isNewest = begin()
  useMeetings.setState({ hasFailed: false })
  const take = async (limit?: number) => {
    const meetings = await inTime(LOAD_TIMEOUT_MS, ombrel.meetings.list(limit)).catch(() => null)
    if (isNewest()) useMeetings.setState(meetings ? { meetings } : { hasFailed: true })
    return meetings?.length ?? 0
  }
  if (useMeetings.getState().meetings || (await take(NEWEST)) === NEWEST) await take()
}

/** Deletes a meeting, and everything that this window remembers of it. */
export async function removeMeeting(id: string): Promise<void> {
  await stopSharingIfWanted({ kind: 'meeting', id })
  await ombrel.meetings.delete(id)
  forgetMeeting(id)
  forgetEdits(id)
  useMeetings.setState(({ meetings, returnTo }) => {
    const at = meetings?.findIndex((meeting) => meeting.id === id) ?? -1
    if (!meetings || at < 0) return {}
    const others = meetings.toSpliced(at, 1)
    const next = others[at] ?? others.at(-1)
    return { meetings: others, returnTo: returnTo === id ? (next?.id ?? null) : returnTo }
  })
  showActionToast(DELETION_TEXTS[languageNow()].deleted)
}

/** Deletes a meeting from its row in the list. */
export async function deleteMeeting(id: string): Promise<void> {
  if (useMeetings.getState().deleting) return
  useMeetings.setState({ deleting: id })
  try {
    await removeMeeting(id)
    // If the list was requested before the deletion, it still contains the meeting. The newer list replaces it.
    void loadMeetings()
  } catch (error) {
    showFailure(error, DELETION_TEXTS[languageNow()].failed)
  }
  useMeetings.setState(({ askedToDelete }) => ({
    deleting: null,
    askedToDelete: askedToDelete === id ? null : askedToDelete,
  }))
}
