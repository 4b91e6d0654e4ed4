/*
 * Renders the scrolling page that lists meetings, with a line under the title that counts them.
 * The list and its failure flag come from the useMeetings store, which this component asks to load
 * on mount and again when a recording begins, ends or gives way to another. Until there is a list,
 * the body shows a failure or a loading state. After that the list wins, even if the failure flag
 * is set. The search belongs to the parent and is handed on to the filter bar and the results.
 */
import { type Dispatch, type SetStateAction, useEffect, useLayoutEffect, useRef } from 'react'
import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import { isLiveStatus } from '../../../src/shared/meetings/meeting-status.ts'
import { isRecording } from '../../app/session.ts'
import { useApp } from '../../app/store.ts'
import { useLanguage } from '../../ui/language.ts'
import { ComingUp } from '../coming-up/coming-up.tsx'
import { followMeetings, loadMeetings, useMeetings } from '../known-meetings.ts'
import { TopBar } from '../top-bar.tsx'
import { Failure, Loading, NoMeetings } from './empty-list.tsx'
import { FilterBar } from './filter-bar.tsx'
import { hasVoiceNotes, type Search } from './find-meetings.ts'
import { FoundMeetings } from './found-meetings.tsx'

const TEXTS = {
  en: {
    title: 'Meetings',
    total: (count: number) => `${count} total`,
    live: (count: number) => ` · ${count} recording now`,
    failed: "Couldn't load meetings",
  },
  zh: {
    title: '会议',
    total: (count: number) => `共 ${count} 场`,
    live: (count: number) => ` · ${count} 场正在录音`,
    failed: '没能读取会议',
  },
}

// Kept outside of the component, so that the list is where it was when the user comes back from a meeting.
let lastTop = 0

interface MeetingsListProps {
  search: Search
  onSearch: Dispatch<SetStateAction<Search>>
}

export function MeetingsList({ search, onSearch }: MeetingsListProps) {
  const texts = TEXTS[useLanguage()]
  const scroller = useRef<HTMLDivElement>(null)
  const meetings = useMeetings((known) => known.meetings)
  const hasFailed = useMeetings((known) => known.hasFailed)
  // This value and the session id are not rendered. They are read so that a change in either runs
  // the loading effect below again.
  const recording = useApp(isRecording)
  const sessionId = useApp((app) => app.live?.state.session?.id)

  // A layout effect sets the position before the browser paints, so the list isn't seen jumping
  // from the top.
  useLayoutEffect(() => {
    const box = scroller.current!
    box.scrollTop = lastTop
    // Runs while the element is still in the document. The cleanup of a plain useEffect could come
    // after its removal, when scrollTop reads 0.
    return () => {
      lastTop = box.scrollTop
    }
  }, [])
  // Whatever followMeetings returns serves as the cleanup of this effect, so it has to be a
  // function or undefined.
  useEffect(followMeetings, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a recording that begins or ends changes the list
  useEffect(() => void loadMeetings(), [recording, sessionId])

  return (
    <div ref={scroller} className="@container h-full overflow-y-auto">
      <header className="sticky top-0 z-10 bg-surface after:pointer-events-none after:absolute after:inset-x-0 after:top-full after:h-4 after:bg-linear-to-b after:from-surface after:to-surface/0">
        <div className="mx-auto flex max-w-250 items-center justify-between gap-4 px-8 pt-7 pb-2 max-sm:px-4 @3xl:px-12">
          <div className="min-w-0">
            <h1 className="text-2xl font-semibold text-ink">{texts.title}</h1>
            <p className="h-5 truncate text-muted">
              {meetings ? countLine(meetings, texts) : hasFailed && texts.failed}
            </p>
          </div>
          <TopBar />
        </div>
      </header>
      <div className="mx-auto max-w-250 px-8 pt-4 pb-12 max-sm:px-4 @3xl:px-12">
        <ComingUp />
        <FilterBar search={search} hasKinds={hasVoiceNotes(meetings ?? [])} onSearch={onSearch} />
        {!meetings && (hasFailed ? <Failure /> : <Loading />)}
        {meetings?.length === 0 && <NoMeetings />}
        {!!meetings?.length && <FoundMeetings meetings={meetings} {...search} scroller={scroller} />}
      </div>
    </div>
  )
}

/**
 * With 12 meetings of which one is live, this gives "12 total · 1 recording now"; with none live,
 * just "12 total". An empty list gives "0 total".
 */
function countLine(meetings: MeetingListItem[], { total, live }: (typeof TEXTS)['en']): string {
  const running = meetings.filter(({ status }) => isLiveStatus(status)).length
  return total(meetings.length) + (running > 0 ? live(running) : '')
}
