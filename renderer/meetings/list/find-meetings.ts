import type { MeetingListItem, MeetingSearchHit } from '../../../src/shared/contract/meetings.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { shownTitle } from '../../../src/shared/meetings/shown-title.ts'
import { asSearched, placeOfSought, soughtWords } from '../../../src/shared/words/searchable.ts'

export type Kind = 'all' | 'meeting' | 'note'

/** Which meetings the list shows. */
export interface Search {
  kind: Kind
  query: string
}

/** A meeting whose transcript or summary contains the searched words. */
export interface TextMatch {
  meeting: MeetingListItem
  snippet: string
}

export const hasVoiceNotes = (meetings: MeetingListItem[]) => meetings.some(({ kind }) => kind === 'note')

/** Returns the meetings of a kind whose title and participants have all words of a query; an empty one matches all. */
export function filterMeetings(
  meetings: MeetingListItem[],
  kind: Kind,
  query: string,
  language: InterfaceLanguage,
): MeetingListItem[] {
  // Without voice notes the user can't choose a kind, so an earlier choice must not hide anything.
  const isChosen = kind !== 'all' && hasVoiceNotes(meetings)
  const words = soughtWords(asSearched(query))
  const matches = ({ title, participants }: MeetingListItem) => {
    const names = [title, shownTitle(title, language), ...participants].join('\n')
    return words.every((word) => placeOfSought(names, word) >= 0)
  }
  return meetings.filter(
    (meeting) => (!isChosen || (meeting.kind === 'note') === (kind === 'note')) && matches(meeting),
  )
}

/** Returns the meetings that were found in their transcript or summary, except those that the list shows already. */
export function textMatches(
  hits: MeetingSearchHit[],
  meetings: MeetingListItem[],
  shown: MeetingListItem[],
): TextMatch[] {
  return hits.flatMap(({ id, snippet }) => {
    const meeting = meetings.find((loaded) => loaded.id === id)
    return !meeting || shown.includes(meeting) ? [] : [{ meeting, snippet }]
  })
}
