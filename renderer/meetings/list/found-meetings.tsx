import { type ReactNode, type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import type { MeetingListItem, MeetingSearchHit } from '../../../src/shared/contract/meetings.ts'
import { asSearched, isSearchable } from '../../../src/shared/words/searchable.ts'
import { takeAnswer } from '../../app/late-answers.ts'
import { useApp } from '../../app/store.ts'
import { ombrel } from '../../ombrel.ts'
import { onceNear } from '../../ui/behaviour/once-near.ts'
import { useToday } from '../../ui/behaviour/use-now.ts'
import { useLanguage } from '../../ui/language.ts'
import { groupByDate } from './date-groups.ts'
import { filterMeetings, type Kind, textMatches } from './find-meetings.ts'
import { MeetingRow } from './meeting-row.tsx'

/** Thousands of rows would take a while, so the list begins with this many, and gets as many more whenever its end comes near. */
const ROWS_AT_ONCE = 100
// Kept outside of the component, so that the list is as long as before when the user comes back from a meeting.
let rowsDrawn = ROWS_AT_ONCE

const TEXTS = {
  en: { none: (query: string) => `No meetings match “${query}”.`, inTexts: 'In transcripts & summaries' },
  zh: { none: (query: string) => `没有会议符合「${query}」。`, inTexts: '在转写和纪要里找到' },
}

interface FoundMeetingsProps {
  meetings: MeetingListItem[]
  kind: Kind
  query: string
  scroller: RefObject<HTMLElement | null>
}

/** Lists the meetings of a kind that match a search; an empty query matches all. */
export function FoundMeetings({ meetings, kind, query, scroller }: FoundMeetingsProps) {
  const language = useLanguage()
  const { none, inTexts } = TEXTS[language]
  const { hits, isSearching } = useTextSearch(query)
  useToday()
  const openMeeting = useApp((app) => app.openMeeting)
  // The page of the meeting searches its transcript for the same words.
  const open = useCallback((id: string) => openMeeting(id, query.toLowerCase()), [openMeeting, query])

  const [most, setMost] = useState(rowsDrawn)
  const drawMore = () => {
    rowsDrawn += ROWS_AT_ONCE
    setMost(rowsDrawn)
  }

  const sought = asSearched(query)
  const found = filterMeetings(meetings, kind, query, language)
  const deep = query ? textMatches(hits, meetings, found) : []
  if (query && !isSearching && !found.length && !deep.length) {
    return <p className="px-6 py-12 text-center wrap-anywhere text-muted">{none(query)}</p>
  }
  return (
    <>
      {groupByDate(found.slice(0, most), language).map((group) => (
        // New meetings are added at the top of a group, so its last meeting identifies it for longest.
        <Group key={group.meetings.at(-1)!.id} label={group.label}>
          {group.meetings.map((meeting) => (
            <MeetingRow key={meeting.id} meeting={meeting} sought={sought} onOpen={open} />
          ))}
        </Group>
      ))}
      {found.length <= most && deep.length > 0 && (
        <Group label={inTexts}>
          {deep.slice(0, most).map(({ meeting, snippet }) => (
            <MeetingRow key={meeting.id} meeting={meeting} snippet={snippet} sought={sought} onOpen={open} />
          ))}
        </Group>
      )}
      {/* Each time a new element: the end of the list is reported once. */}
      {Math.max(found.length, deep.length) > most && (
        <DrawnEnd key={most} scroller={scroller} onNear={drawMore} />
      )}
    </>
  )
}

interface DrawnEndProps {
  scroller: RefObject<HTMLElement | null>
  onNear: () => void
}

function DrawnEnd({ scroller, onNear }: DrawnEndProps) {
  const end = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each end is reached once
  useEffect(() => onceNear(end.current!, scroller.current!, onNear), [])
  return <div ref={end} />
}

const ROW_PX = 52
const LABEL_PX = 37

/** Meetings under one label. The browser doesn't lay out groups that are out of view, so long lists stay fast. */
function Group({ label, children }: { label: string; children: ReactNode[] }) {
  const height = LABEL_PX + children.length * ROW_PX
  return (
    <section
      aria-label={label}
      className="-mx-3 pt-4 [content-visibility:auto]"
      style={{ containIntrinsicHeight: `auto ${height}px` }}
    >
      <h3 className="px-3 pb-1 text-sm font-medium text-faint">{label}</h3>
      <ul>{children}</ul>
    </section>
  )
}

/** Searches all transcripts and summaries. The hits of the last query stay until there are new ones. */
function useTextSearch(query: string): { hits: MeetingSearchHit[]; isSearching: boolean } {
  const [found, setFound] = useState<{ query: string; hits: MeetingSearchHit[] }>({ query: '', hits: [] })

  useEffect(() => {
    const search = isSearchable(query) ? ombrel.meetings.search(query) : Promise.resolve([])
    const take = (hits: MeetingSearchHit[]) => setFound({ query, hits })
    return takeAnswer(search, take, () => take([]))
  }, [query])

  return { hits: found.hits, isSearching: found.query !== query }
}
