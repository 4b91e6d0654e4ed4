// Keeps what the page of a meeting shows. A window has one such page, on which the user can open another meeting at any moment,
// so an answer only counts if the meeting it was requested for is still shown.

import { create } from 'zustand'
import type {
  FinalizeResult,
  MeetingHead,
  MeetingRecord,
  PickedTodo,
} from '../../../src/shared/contract/meetings.ts'
import { inOrder } from '../../app/late-answers.ts'
import type { Edit } from '../../app/unsaved-edits.ts'
import { ombrel } from '../../ombrel.ts'
import { forgetMeeting, rememberMeeting } from '../meeting-cache.ts'

/** The meeting on the page. A long transcript arrives a moment after the rest. */
export type ShownMeeting = MeetingHead & Partial<MeetingRecord>

export interface Page {
  /** Null while no meeting is shown. */
  id: string | null
  /** Null until the meeting was read. */
  meeting: ShownMeeting | null
  /** What the user is called in the meeting. The minutes name them, too. */
  userName: string
  isMissing: boolean
  /** Whether the page has requested a summary and waits for it. */
  isAwaitingSummary: boolean
  /** Why the requested summary could not be written. */
  failure: FinalizeResult['reason'] | null

  summaryEdit: Edit | null
  /** Null until the notes were read. */
  notes: string | null
  hasUnsavedNotes: boolean
  isEditingNotes: boolean

  /** Action items that were ticked off, by their keys. */
  checkedItems: Record<string, true>
  /** Action items that are to-dos, by their keys. */
  picks: Record<string, PickedTodo>
  /** Action items that are just being added to the to-dos (true) or removed from them (false), by their keys. */
  wantedPicks: Record<string, boolean>
  isPickingAll: boolean

  isTranscriptOpen: boolean
  transcriptFind: string
  saveError: string | null
  isDeleting: boolean
}

export const BLANK_PAGE = {
  meeting: null,
  userName: '',
  isMissing: false,
  isAwaitingSummary: false,
  failure: null,
  summaryEdit: null,
  notes: null,
  hasUnsavedNotes: false,
  isEditingNotes: false,
  checkedItems: {},
  picks: {},
  wantedPicks: {},
  isPickingAll: false,
} satisfies Partial<Page>

/** Reset when the user leaves the page, but not when another meeting is opened on it. */
const UNTIL_CLOSED = {
  isTranscriptOpen: false,
  transcriptFind: '',
  saveError: null,
} satisfies Partial<Page>

export const usePage = create<Page>(() => ({ ...BLANK_PAGE, ...UNTIL_CLOSED, id: null, isDeleting: false }))

export function closePage(): void {
  usePage.setState({ ...BLANK_PAGE, ...UNTIL_CLOSED, id: null })
}

export const shows = (id: string) => usePage.getState().id === id

/** Changes the page, unless it shows another meeting by now. */
export function changePage(id: string, changes: Partial<Page>): void {
  if (shows(id)) usePage.setState(changes)
}

export function showMeeting(meeting: ShownMeeting): void {
  if (!shows(meeting.id)) return
  if (isWhole(meeting)) rememberMeeting(meeting)
  usePage.setState({ meeting })
}

const isWhole = (meeting: ShownMeeting): meeting is MeetingRecord => meeting.segments !== undefined

/** Returns a shown meeting with its transcript, for which the page may still be waiting. */
export async function wholeMeeting(meeting: ShownMeeting): Promise<MeetingRecord> {
  const whole = isWhole(meeting) ? meeting : await ombrel.meetings.get(meeting.id)
  if (!whole) throw new Error('The meeting has been deleted.')
  return whole
}

const beginReading = inOrder()

/**
 * Reads the meeting again. If it no longer exists, the page says so. If it can't be read, the page stays as it is. Returns null
 * in both cases.
 */
export function readMeeting(id: string): Promise<ShownMeeting | null> {
  return read(id, ombrel.meetings.get)
}

/** Does the same without the transcript. */
export function readHead(id: string): Promise<ShownMeeting | null> {
  return read(id, ombrel.meetings.head)
}

async function read(
  id: string,
  request: (id: string) => Promise<ShownMeeting | null>,
): Promise<ShownMeeting | null> {
  const isInOrder = beginReading()
  const meeting = await request(id).catch(() => undefined)
  if (meeting && isInOrder()) showMeeting(meeting)
  if (meeting === null) {
    forgetMeeting(id)
    changePage(id, { meeting: null, isMissing: true })
  }
  return meeting ?? null
}

const ERROR_SHOWN_MS = 6000
let errorTimer: ReturnType<typeof setTimeout>

/** Shows an error at the bottom of the page for a few seconds. */
export function showSaveError(text: string): void {
  clearTimeout(errorTimer)
  usePage.setState({ saveError: text })
  errorTimer = setTimeout(() => usePage.setState({ saveError: null }), ERROR_SHOWN_MS)
}
