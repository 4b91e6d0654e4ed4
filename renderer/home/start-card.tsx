/*
 * Draws the meetings card in one of two states: controls for the recording that is running, or the
 * way to start one. StartCard chooses between them from the live state in the app store, so
 * starting or stopping anywhere switches the card. While nothing is recorded, Ready also offers
 * today's calendar events, and each can be recorded directly without the setup dialog that the
 * main button opens.
 */
import { Calendar, Video } from 'lucide-react'
import { useEffect, useId } from 'react'
import type { CalendarEvent } from '../../src/shared/contract/calendar.ts'
import type { ActiveSession } from '../../src/shared/contract/recording.ts'
import { timeOfDay } from '../../src/shared/dates/day-labels.ts'
import { RECORD_KEYS } from '../../src/shared/global-keys.ts'
import { shownTitle } from '../../src/shared/meetings/shown-title.ts'
import { GlobalKeyCap } from '../app/global-keys.tsx'
import { recordEvent } from '../app/recording/record-event.ts'
import { useStartButton } from '../app/recording/starting.ts'
import { useStop } from '../app/recording/use-stop.ts'
import { hasService, RECORDING_LOST } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { followCalendar, useCalendar } from '../meetings/coming-up/linked-calendar.ts'
import { ombrel } from '../ombrel.ts'
import { useNow } from '../ui/behaviour/use-now.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { ActionCard } from './action-card.tsx'
import { todaysEvents } from './todays-events.ts'

const TEXTS = {
  en: {
    title: 'Meetings',
    recording: 'Recording now',
    open: 'Open live notes',
    openTitle: 'Open the live window',
    stop: 'Stop',
    stopTitle: 'Stop recording',
    notReady: 'Not ready yet',
    ready: 'Ready when you are',
    line: 'Live transcript, notes, and a summary when it ends.',
    start: 'Start meeting notes',
    join: 'Open the call and start meeting notes',
    startEvent: 'Start meeting notes for this event',
    record: 'Record',
  },
  zh: {
    title: '会议',
    recording: '正在录音',
    open: '打开会议窗口',
    openTitle: '打开会议窗口',
    stop: '结束',
    stopTitle: '结束录音',
    notReady: '还没准备好',
    ready: '随时可以开始',
    line: '实时转写和笔记，结束后写好纪要。',
    start: '开始记录会议',
    join: '打开通话，并开始记录这场会议',
    startEvent: '开始记录这场会议',
    record: '录音',
  },
}

export function StartCard() {
  const { title } = TEXTS[useLanguage()]
  // live may be missing, and then the card falls through to Ready. Running is mounted only when
  // there is both a recording and a session, so it can rely on the session.
  const state = useApp((app) => app.live?.state)
  const isServed = useApp(hasService)
  // The calendar is followed only while the service is there. What followCalendar returns becomes
  // the effect's cleanup, which React runs when the service goes away or the card unmounts.
  useEffect(() => (isServed ? followCalendar() : undefined), [isServed])
  return (
    <ActionCard title={title} icon={Calendar}>
      {state?.recording && state.session ? <Running session={state.session} /> : <Ready />}
    </ActionCard>
  )
}

/**
 * When health reports daemonLost, the pulsing line gives way to the text about the lost recording.
 * Both buttons stay, so the user can still open the live window or stop.
 */
function Running({ session }: { session: ActiveSession }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // isStopping disables the button, so that a stop under way isn't requested again.
  const { stop, isStopping } = useStop(session.id)
  return (
    <>
      {session.health?.daemonLost ? (
        <p className="text-sm font-medium text-muted">{RECORDING_LOST[language]}</p>
      ) : (
        <p className="flex items-center gap-2 text-sm font-medium text-accent">
          <span className="size-2 animate-breathe rounded-full bg-accent" />
          {texts.recording}
        </p>
      )}
      <p className="mt-1 mb-4 line-clamp-3 text-lg font-medium wrap-anywhere text-ink">
        {shownTitle(session.title, language)}
      </p>
      <div className="mt-auto flex flex-wrap gap-2">
        <Button variant="primary" title={texts.openTitle} onClick={() => void ombrel.live.open()}>
          {texts.open}
        </Button>
        <Button title={texts.stopTitle} disabled={isStopping} onClick={stop}>
          {texts.stop}
        </Button>
      </div>
    </>
  )
}

function Ready() {
  const texts = TEXTS[useLanguage()]
  const upcoming = useCalendar((calendar) => calendar.upcoming)
  // null and 'off' both mean that there are no events to expect, so no room is kept for them.
  const isLinked = useCalendar(({ source }) => source !== null && source !== 'off')
  // Until the calendar is read, an empty list stands in for the events. The current time is an
  // input, so the rows are worked out anew as useNow moves on.
  const events = todaysEvents(upcoming?.events ?? [], useNow())
  // Supplies the button's properties, among them disabled, which also picks the heading: "Not
  // ready yet" or "Ready when you are". The click handler is set after the spread below, so it
  // wins over one that might come with these properties.
  const startButton = useStartButton(texts.start)
  const setSetupOpen = useApp((app) => app.setSetupOpen)
  return (
    <>
      <p className="text-lg font-medium text-ink">{startButton.disabled ? texts.notReady : texts.ready}</p>
      <p className="mt-0.5 text-muted">{texts.line}</p>
      {isLinked && (
        // There is always room for two events, so that the button below stays where it is when they are read, and when they are over.
        <ul className={classes('mt-3 min-h-17.75', events.length > 0 && 'border-t border-line pt-1.5')}>
          {events.map((event) => (
            <UpcomingRow key={event.startISO + event.title} event={event} />
          ))}
        </ul>
      )}
      <div className="mt-auto pt-4">
        <div className="flex items-center gap-2">
          <Button variant="primary" {...startButton} onClick={() => setSetupOpen(true)}>
            {texts.start}
          </Button>
          <GlobalKeyCap keys={RECORD_KEYS} />
        </div>
      </div>
    </>
  )
}

function UpcomingRow({ event }: { event: CalendarEvent }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // Decides only the icon and the tooltip. Whether there is a link or not, the click hands the
  // whole event to recordEvent.
  const { meetingUrl } = event
  const title = shownTitle(event.title, language)
  // The buttons of all rows read the same, so each is described by the title of its own row. The
  // id must be unique for that, even when two events share a title.
  const titleId = useId()

  async function record() {
    // A problem comes back as a value, and is shown in a toast because the row has no room for a
    // message. Without one, nothing more is done here.
    const problem = await recordEvent(event)
    if (problem) showActionToast(problem, 'error')
  }

  return (
    <li className="flex h-8 items-center gap-2">
      <span className="shrink-0 text-sm text-faint tabular-nums">{timeOfDay(new Date(event.startISO))}</span>
      <span id={titleId} title={title} className="min-w-0 flex-1 truncate text-ink">
        {title}
      </span>
      <Button
        size="sm"
        icon={meetingUrl && <Video size={12} aria-hidden />}
        // While the local service can't be reached, the user still gets into the call.
        title={meetingUrl ? texts.join : texts.startEvent}
        aria-describedby={titleId}
        onClick={() => void record()}
      >
        {texts.record}
      </Button>
    </li>
  )
}
