import type { MeetingListItem, MeetingSearchHit } from '../../../src/shared/contract/meetings.ts'

export type Kind = 'all' | 'meeting' | 'note'

/** A meeting whose transcript or summary holds the words that were looked for. */
export interface DeepRow {
  meeting: MeetingListItem
  snippet: string
}

export const hasVoiceNotes = (meetings: MeetingListItem[]) => meetings.some(({ kind }) => kind === 'note')

/** The meetings of a kind whose title or people match; an empty query matches all. */
export function filterMeetings(meetings: MeetingListItem[], kind: Kind, query: string): MeetingListItem[] {
  // Once the last voice note is gone, no kind can be chosen any more, and none holds.
  const isChosen = kind !== 'all' && hasVoiceNotes(meetings)
  const sought = query.toLowerCase()
  const matches = ({ title, participants }: MeetingListItem) =>
    [title, ...participants].some((text) => text.toLowerCase().includes(sought))
  return meetings.filter(
    (meeting) =>
      (!isChosen || (meeting.kind === 'note') === (kind === 'note')) && (!sought || matches(meeting)),
  )
}

/** The hits in transcripts and summaries that the list does not show already. */
export function deepRows(
  hits: MeetingSearchHit[],
  meetings: MeetingListItem[],
  shown: MeetingListItem[],
): DeepRow[] {
  return hits.flatMap(({ id, snippet }) => {
    const meeting = meetings.find((loaded) => loaded.id === id)
    return !meeting || shown.includes(meeting) ? [] : [{ meeting, snippet }]
  })
}
