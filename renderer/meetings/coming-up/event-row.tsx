/*
 * Renders one event as a list item with its time, title, and either a pill while it is recorded or
 * a button that starts a recording. The button keeps its own busy state, but hands its error up to
 * the row, which shows it below the title. The time `now` comes from the parent, so a row turns
 * due only when the parent renders again with a newer one.
 */
import { MapPin, Video } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import { timeSpan } from '../../../src/shared/dates/day-labels.ts'
import { lastsForDays } from '../../../src/shared/dates/event-times.ts'
import { shownTitle } from '../../../src/shared/meetings/shown-title.ts'
import { recordEvent } from '../../app/recording/record-event.ts'
import { useStartButton } from '../../app/recording/starting.ts'
import { useApp } from '../../app/store.ts'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { RecordingPill } from '../recording-pill.tsx'
import { isAboutNow, meetingUrlLabel } from './event-labels.ts'

const TEXTS = {
  en: {
    allDay: 'All day',
    running: 'Recording now — open the live window',
    join: 'Join & record',
    joinTitle: (service: string) => `Open ${service} and start meeting notes for this event`,
    record: 'Record',
    recordTitle: 'Start meeting notes for this event',
    starting: 'Starting…',
  },
  zh: {
    allDay: '全天',
    running: '正在录音——打开会议窗口',
    join: '加入并录音',
    joinTitle: (service: string) => `打开 ${service}，并开始记录这场会议`,
    record: '录音',
    recordTitle: '开始记录这场会议',
    starting: '正在开始…',
  },
}

interface EventRowProps {
  event: CalendarEvent
  isRecorded: boolean
  now: Date
}

export function EventRow({ event, isRecorded, now }: EventRowProps) {
  const language = useLanguage()
  const { allDay, running } = TEXTS[language]
  // Becomes undefined when there is no session, so the effect below clears the error when a
  // session starts, ends or is replaced by another. It also runs once on mounting, when there is
  // no error yet.
  const sessionId = useApp(({ live }) => live?.state.session?.id)
  const [error, setError] = useState<string | null>(null)
  // The location appears only for an event without a link. With a link, the button shows a video
  // icon and names the service in its hint.
  const { meetingUrl, location } = event
  const title = shownTitle(event.title, language)
  // Describes the button by the title of the event, since the buttons of different rows can have
  // the same words on them.
  const titleId = useId()
  // biome-ignore lint/correctness/useExhaustiveDependencies: an error may only have concerned the recording that ran at the time
  useEffect(() => setError(null), [sessionId])
  return (
    <li className="flex min-h-10 items-center gap-4 px-4 py-1">
      <span className="w-32 shrink-0 text-sm text-muted tabular-nums">
        {lastsForDays(event) ? allDay : timeSpan(event.startISO, event.endISO)}
      </span>
      <div className="min-w-0 flex-1">
        <p id={titleId} title={title} className="truncate text-ink">
          {title}
        </p>
        {error && (
          <p role="alert" className="text-sm text-pretty text-danger">
            {error}
          </p>
        )}
      </div>
      {location && !meetingUrl && (
        <span title={location} className="flex max-w-[30%] min-w-0 items-center gap-1 text-sm text-faint">
          <MapPin size={12} className="shrink-0" aria-hidden />
          <span className="truncate">{location}</span>
        </span>
      )}
      {isRecorded ? (
        <RecordingPill title={running} />
      ) : (
        <RecordButton event={event} titleId={titleId} isDue={isAboutNow(event, now)} onError={setError} />
      )}
    </li>
  )
}

interface RecordButtonProps {
  event: CalendarEvent
  titleId: string
  /**
   * Changes only the look of the button. At 10:00, an event at 10:15 gets the accent and one at
   * 10:16 doesn't, yet both can be started.
   */
  isDue: boolean
  /**
   * Gets null to remove the message of an earlier attempt.
   */
  onError: (text: string | null) => void
}

function RecordButton({ event, titleId, isDue, onError }: RecordButtonProps) {
  const { meetingUrl } = event
  const texts = TEXTS[useLanguage()]
  const [isStarting, setStarting] = useState(false)
  const { title, disabled } = useStartButton(
    meetingUrl ? texts.joinTitle(meetingUrlLabel(meetingUrl)) : texts.recordTitle,
  )

  // The old error goes before the new attempt, so that it isn't on screen beside the busy button.
  // `recordEvent` answers with the text of an error or null, which goes up to the row as it is.
  async function record() {
    setStarting(true)
    onError(null)
    onError(await recordEvent(event))
    setStarting(false)
  }

  return (
    <Button
      size="sm"
      variant={isDue ? 'accent' : 'secondary'}
      busy={isStarting}
      disabled={disabled}
      icon={
        meetingUrl ? <Video size={13} aria-hidden /> : <span className="size-1.5 rounded-full bg-current" />
      }
      title={title}
      aria-describedby={titleId}
      onClick={record}
    >
      {isStarting ? texts.starting : meetingUrl ? texts.join : texts.record}
    </Button>
  )
}
