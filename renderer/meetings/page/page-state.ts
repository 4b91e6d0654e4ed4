// What the meeting's page shows. A window has one such page, which can turn to another meeting at any moment: an answer
// that was asked for one meeting changes nothing once another is shown.

import { create } from 'zustand'
import type { FinalizeResult, MeetingRecord, PickedTodo } from '../../../src/shared/contract/meetings.ts'
import { inOrder } from '../../app/late-answers.ts'
import type { Edit } from '../../app/unsaved-edits.ts'
import { ombrel } from '../../ombrel.ts'
import { forgetMeeting, rememberMeeting } from './meeting-cache.ts'

export interface Page {
  /** null while no meeting is shown. */
  id: string | null
  /** null until it was read. */
  meeting: MeetingRecord | null
  isMissing: boolean
  /** The page waits for new minutes. */
  isFinalizing: boolean
  /** Why the minutes that the page asked for did not come. */
  failure: FinalizeResult['reason'] | null

  titleEdit: Edit | null
  /** A title that could not be saved: the editor begins with it the next time. */
  refusedTitle: string | null
  summaryEdit: Edit | null
  /** null until they were read. */
  notes: string | null
  hasUnsavedNotes: boolean
  isEditingNotes: boolean

  /** Action items that were ticked off, by their keys. */
  checkedItems: Record<string, true>
  /** Action items that are to-dos, by their keys. */
  picks: Record<string, PickedTodo>
  /** What the user wants of an item while the core is asked: true for "make it a to-do". */
  wantedPicks: Record<string, boolean>
  isPickingAll: boolean

  isTranscriptOpen: boolean
  transcriptFind: string
  saveError: string | null
  isDeleting: boolean
}

export const BLANK_PAGE = {
  meeting: null,
  isMissing: false,
  isFinalizing: false,
  failure: null,
  titleEdit: null,
  refusedTitle: null,
  summaryEdit: null,
  notes: null,
  hasUnsavedNotes: false,
  isEditingNotes: false,
  checkedItems: {},
  picks: {},
  wantedPicks: {},
  isPickingAll: false,
} satisfies Partial<Page>

/** What the page keeps when it turns to another meeting. */
const FIRST_SHOWN = {
  isTranscriptOpen: false,
  transcriptFind: '',
  saveError: null,
} satisfies Partial<Page>

export const usePage = create<Page>(() => ({ ...BLANK_PAGE, ...FIRST_SHOWN, id: null, isDeleting: false }))

export function closePage(): void {
  usePage.setState({ ...BLANK_PAGE, ...FIRST_SHOWN, id: null })
}

export const shows = (id: string) => usePage.getState().id === id

/** Changes the page unless it shows another meeting by now. */
export function changePage(id: string, changes: Partial<Page>): void {
  if (shows(id)) usePage.setState(changes)
}

export function showMeeting(meeting: MeetingRecord): void {
  if (!shows(meeting.id)) return
  rememberMeeting(meeting)
  usePage.setState({ meeting })
}

const beginReading = inOrder()

/** Reads the meeting again. One that is gone leaves a page that says so; a failure leaves everything as it was. */
export async function readMeeting(id: string): Promise<MeetingRecord | null> {
  const isInOrder = beginReading()
  const meeting = await ombrel.meetings.get(id).catch(() => undefined)
  if (meeting && isInOrder()) showMeeting(meeting)
  if (meeting === null) {
    forgetMeeting(id)
    changePage(id, { meeting: null, isMissing: true })
  }
  return meeting ?? null
}

const ERROR_SHOWN_MS = 6000
let errorTimer: ReturnType<typeof setTimeout>

/** Says at the bottom of the page what could not be done. */
export function flagSaveError(text: string): void {
  clearTimeout(errorTimer)
  usePage.setState({ saveError: text })
  errorTimer = setTimeout(() => usePage.setState({ saveError: null }), ERROR_SHOWN_MS)
}
