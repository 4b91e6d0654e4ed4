import { Calendar, Video } from 'lucide-react'
import { useEffect } from 'react'
import type { CalendarEvent } from '../../src/shared/contract/calendar.ts'
import type { ActiveSession } from '../../src/shared/contract/recording.ts'
import { timeOfDay } from '../../src/shared/dates/day-labels.ts'
import { RECORD_KEYS } from '../../src/shared/global-keys.ts'
import { GlobalKeyCap } from '../app/global-key-cap.tsx'
import { recordEvent } from '../app/recording/record-event.ts'
import { useStartButton } from '../app/recording/starting.ts'
import { useStop } from '../app/recording/use-stop.ts'
import { hasService } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { followCalendar, useCalendar } from '../meetings/coming-up/calendar.ts'
import { ombrel } from '../ombrel.ts'
import { useNow } from '../ui/behaviour/use-now.ts'
import { Button } from '../ui/button.tsx'
import { ActionCard } from './action-card.tsx'
import { todaysEvents } from './todays-events.ts'

export function StartCard() {
  const state = useApp((app) => app.live?.state)
  const isServed = useApp(hasService)
  useEffect(() => (isServed ? followCalendar() : undefined), [isServed])
  return (
    <ActionCard title="Meetings" icon={Calendar}>
      {state?.recording && state.session ? <Running session={state.session} /> : <Ready />}
    </ActionCard>
  )
}

function Running({ session }: { session: ActiveSession }) {
  const { stop, isStopping } = useStop(session.id)
  return (
    <>
      {session.health?.daemonLost ? (
        <p className="text-sm font-medium text-muted">Recording paused</p>
      ) : (
        <p className="flex items-center gap-2 text-sm font-medium text-accent">
          <span className="size-2 animate-breathe rounded-full bg-accent" />
          Recording now
        </p>
      )}
      <p className="mt-1 mb-4 line-clamp-3 text-lg font-medium wrap-anywhere text-ink">{session.title}</p>
      <div className="mt-auto flex flex-wrap gap-2">
        <Button variant="primary" title="Open the live window" onClick={() => void ombrel.live.open()}>
          Open live notes
        </Button>
        <Button title="Stop recording" disabled={isStopping} onClick={stop}>
          Stop
        </Button>
      </div>
    </>
  )
}

function Ready() {
  const upcoming = useCalendar((calendar) => calendar.upcoming)
  const events = todaysEvents(upcoming?.events ?? [], useNow())
  const startButton = useStartButton('Start meeting notes')
  const setSetupOpen = useApp((app) => app.setSetupOpen)
  return (
    <>
      <p className="text-lg font-medium text-ink">
        {startButton.disabled ? 'Not ready yet' : 'Ready when you are'}
      </p>
      <p className="mt-0.5 text-muted">Live transcript, notes, and a summary when it ends.</p>
      {events.length > 0 && (
        <ul className="mt-3 border-t border-line pt-1.5">
          {events.map((event) => (
            <UpcomingRow key={event.startISO + event.title} event={event} />
          ))}
        </ul>
      )}
      <div className="mt-auto pt-4">
        <div className="flex items-center gap-2">
          <Button variant="primary" {...startButton} onClick={() => setSetupOpen(true)}>
            Start meeting notes
          </Button>
          <GlobalKeyCap keys={RECORD_KEYS} />
        </div>
      </div>
    </>
  )
}

function UpcomingRow({ event }: { event: CalendarEvent }) {
  const { title, meetingUrl } = event
  const recordButton = useStartButton(
    meetingUrl ? 'Open the call and start meeting notes' : 'Start meeting notes for this event',
  )

  async function record() {
    const problem = await recordEvent(event)
    if (problem) showActionToast(problem, 'error')
  }

  return (
    <li className="flex h-8 items-center gap-2">
      <span className="shrink-0 text-sm text-faint tabular-nums">{timeOfDay(new Date(event.startISO))}</span>
      <span title={title} className="min-w-0 flex-1 truncate text-ink">
        {title}
      </span>
      <Button
        size="sm"
        icon={meetingUrl && <Video size={12} aria-hidden />}
        {...recordButton}
        onClick={() => void record()}
      >
        Record
      </Button>
    </li>
  )
}
