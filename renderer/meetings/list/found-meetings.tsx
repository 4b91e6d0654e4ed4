import { type ReactNode, useCallback, useState } from 'react'
import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import { useApp } from '../../app/store.ts'
import { useToday } from '../../ui/behaviour/use-now.ts'
import { groupByDate } from './date-groups.ts'
import { deepRows, filterMeetings, type Kind } from './find-meetings.ts'
import { MeetingRow } from './meeting-row.tsx'
import { useDeepSearch } from './use-deep-search.ts'

/** So many rows are drawn at first, and as many again whenever their end comes near: thousands would take a while. */
const DRAWN = 200
// Whoever comes back from a meeting finds the list as long as it was.
let drawn = DRAWN

interface FoundMeetingsProps {
  meetings: MeetingListItem[]
  kind: Kind
  query: string
}

export function FoundMeetings({ meetings, kind, query }: FoundMeetingsProps) {
  const { hits, isSearching } = useDeepSearch(query)
  useToday()
  const openMeeting = useApp((app) => app.openMeeting)
  // The meeting's page looks for the same words.
  const open = useCallback((id: string) => openMeeting(id, query.toLowerCase()), [openMeeting, query])

  const [most, setMost] = useState(drawn)
  const drawMore = useCallback((end: HTMLElement | null) => {
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (!entry?.isIntersecting) return
        drawn += DRAWN
        setMost(drawn)
      },
      { rootMargin: '1500px' },
    )
    if (end) observer.observe(end)
    return () => observer.disconnect()
  }, [])

  const found = filterMeetings(meetings, kind, query)
  const deep = query ? deepRows(hits, meetings, found) : []
  if (query && !isSearching && !found.length && !deep.length) {
    return <p className="px-6 py-12 text-center wrap-anywhere text-muted">No meetings match “{query}”.</p>
  }
  return (
    <>
      {groupByDate(found.slice(0, most)).map((group) => (
        // New meetings come first, so the last one names the group for longest.
        <Group key={group.meetings.at(-1)!.id} label={group.label}>
          {group.meetings.map((meeting) => (
            <MeetingRow key={meeting.id} meeting={meeting} onOpen={open} />
          ))}
        </Group>
      ))}
      {found.length <= most && deep.length > 0 && (
        <Group label="In transcripts & summaries">
          {deep.slice(0, most).map(({ meeting, snippet }) => (
            <MeetingRow key={meeting.id} meeting={meeting} snippet={snippet} onOpen={open} />
          ))}
        </Group>
      )}
      {/* Another one each time, so that an end that stays near is noticed again. */}
      {Math.max(found.length, deep.length) > most && <div key={most} ref={drawMore} />}
    </>
  )
}

const ROW_PX = 52
const LABEL_PX = 37

// A group out of sight is not laid out, which keeps years of meetings as quick as a week of them.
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
