/*
 * Lists the newest meetings on Home, each as a button that opens it, and supplies the placeholder
 * shown while Home is loading. RecentMeetings follows the shared newestMeetings list while it is
 * mounted and draws whatever that holds. The placeholder doesn't depend on that list: the screen
 * around it decides which of the two is visible.
 */
import { ChevronRight } from 'lucide-react'
import type { MeetingListItem } from '../../src/shared/contract/meetings.ts'
import { messageTime } from '../../src/shared/dates/day-labels.ts'
import { isLiveStatus } from '../../src/shared/meetings/meeting-status.ts'
import { shownTitle } from '../../src/shared/meetings/shown-title.ts'
import { useApp } from '../app/store.ts'
import { NoMeetings } from '../meetings/list/empty-list.tsx'
import { summaryBadge } from '../meetings/list/row-facts.ts'
import { Chip } from '../ui/chip.tsx'
import { useLanguage } from '../ui/language.ts'
import { Skeleton } from '../ui/skeleton.tsx'
import { TitledSection } from '../ui/titled-section.tsx'
import { newestMeetings } from './last-known.ts'
import { TextLink } from './text-link.tsx'
import { useHomeEffect } from './use-home-effect.ts'

const TEXTS = {
  en: {
    title: 'Recent meetings',
    all: 'View all',
    recording: 'recording',
    failed: "Couldn't load your meetings.",
    loading: 'Loading meetings',
  },
  zh: {
    title: '最近的会议',
    all: '查看全部',
    recording: '正在录音',
    failed: '没能读取会议。',
    loading: '正在读取会议',
  },
}

export function RecentMeetings() {
  const texts = TEXTS[useLanguage()]
  // Selects only the items. They are missing both before the first answer and after a failed one,
  // and the text about the failure is drawn in either case. Home keeps this part hidden until
  // there is an answer or a failure, so the text isn't seen during loading.
  const meetings = newestMeetings.use(({ items }) => items)
  const setView = useApp((app) => app.setView)
  // Has to run even while the section is hidden, because Home waits for this list before it shows
  // the section.
  useHomeEffect(newestMeetings.follow)
  return (
    <TitledSection
      label={texts.title}
      aside={<TextLink onClick={() => setView('meetings')}>{texts.all}</TextLink>}
    >
      {meetings ? <MeetingList meetings={meetings} /> : <p className="py-3 text-muted">{texts.failed}</p>}
    </TitledSection>
  )
}

function MeetingList({ meetings }: { meetings: MeetingListItem[] }) {
  // An empty list is a valid answer and gets its own text, unlike missing items, which are
  // reported as a failure.
  if (meetings.length === 0) return <NoMeetings isBrief />
  return (
    <ul>
      {meetings.map((meeting) => (
        <MeetingRow key={meeting.id} meeting={meeting} />
      ))}
    </ul>
  )
}

/**
 * The chip for a running recording and the one about the summary are decided separately, so a row
 * can carry both, one or none.
 */
function MeetingRow({ meeting }: { meeting: MeetingListItem }) {
  const language = useLanguage()
  const openMeeting = useApp((app) => app.openMeeting)
  const summary = summaryBadge(meeting, language)
  return (
    <li className="border-t border-line first:border-t-0">
      <button
        type="button"
        onClick={() => openMeeting(meeting.id)}
        className="group flex h-11 w-full items-center gap-3 text-left"
      >
        <span className="w-22 shrink-0 text-sm text-faint tabular-nums">
          {messageTime(Date.parse(meeting.startedAt), language)}
        </span>
        <span className="min-w-0 flex-1 truncate text-ink">{shownTitle(meeting.title, language)}</span>
        {isLiveStatus(meeting.status) && <Chip tone="accent">● {TEXTS[language].recording}</Chip>}
        {summary && <Chip title={summary.title}>{summary.text}</Chip>}
        <ChevronRight
          size={14}
          aria-hidden
          className="shrink-0 text-faint transition-transform group-hover:translate-x-0.5"
        />
      </button>
    </li>
  )
}

export function LoadingMeetings() {
  const { loading } = TEXTS[useLanguage()]
  // The rows are as high as those of the real list (h-11), which keeps the change to it calm. The
  // widths differ to look like titles, and as they are also the React keys, no two may be equal.
  return (
    <div role="status" aria-label={loading} className="animate-late">
      {['52%', '43%', '34%'].map((width) => (
        <div key={width} className="flex h-11 items-center gap-3">
          <Skeleton className="h-3.5 w-14" />
          <span style={{ width }}>
            <Skeleton className="h-3.5 w-full" />
          </span>
        </div>
      ))}
    </div>
  )
}
