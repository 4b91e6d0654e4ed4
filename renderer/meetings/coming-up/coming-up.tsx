import { CalendarDays, RotateCw } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { MONTHS, WEEKDAYS } from '../../../src/shared/dates/calendar-words.ts'
import { CALENDAR_NAMES } from '../../../src/shared/linked-calendars.ts'
import { hasService } from '../../app/session.ts'
import { useApp } from '../../app/store.ts'
import { setUpGoogle } from '../../google/set-up-google.ts'
import { useNow } from '../../ui/behaviour/use-now.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { LinkButton } from '../../ui/link-button.tsx'
import { chooseCalendar, followCalendar, loadEvents, useCalendar } from './calendar.ts'
import { CalendarsPopover } from './calendars-popover.tsx'
import { EventList } from './event-list.tsx'
import { ProviderPicker } from './provider-picker.tsx'

/** Shows the user's calendar for the next seven days, or offers to link one. */
export function ComingUp() {
  const source = useCalendar((calendar) => calendar.source)
  const [isPicking, setPicking] = useState(false)
  const isServiceThere = useApp(hasService)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the calendar can be read again once the local service is back
  useEffect(followCalendar, [isServiceThere])
  if (!source) return null

  const pick = () => setPicking(true)
  return (
    <section aria-label="Coming up" className="mb-9">
      <header className="mb-2 flex h-7 items-center gap-3 text-sm text-muted">
        <h2 className="mr-auto text-lg font-semibold text-ink">Coming up</h2>
        {source !== 'off' && (
          <>
            <span className="truncate text-faint">{CALENDAR_NAMES[source]}</span>
            <LinkButton onClick={pick}>switch</LinkButton>
            {source === 'google' && <CalendarsPopover />}
            <RefreshButton />
          </>
        )}
      </header>
      {source === 'off' ? <UnlinkedCard onLink={pick} /> : <Linked />}
      <ProviderPicker source={source} open={isPicking} onClose={() => setPicking(false)} />
    </section>
  )
}

function RefreshButton() {
  const isLoading = useCalendar((calendar) => calendar.isLoading)
  return (
    <IconButton
      label="Refresh events"
      size="sm"
      icon={<RotateCw size={13} className={classes(isLoading && 'animate-spin')} />}
      disabled={isLoading}
      onClick={() => void loadEvents({ refresh: true })}
    />
  )
}

function UnlinkedCard({ onLink }: { onLink: () => void }) {
  const today = useNow()
  return (
    <Card>
      <div className="flex flex-wrap items-center gap-4 p-4">
        <div className="grid w-14 shrink-0 justify-items-center rounded-md border border-line bg-surface py-1.5">
          <span className="text-xs text-muted">{MONTHS[today.getMonth()]}</span>
          <span className="text-xl font-semibold text-ink tabular-nums">{today.getDate()}</span>
          <span className="flex items-center gap-1 text-xs text-muted">
            <span className="size-1 rounded-full bg-accent" />
            {WEEKDAYS[today.getDay()]}
          </span>
        </div>
        <div className="min-w-40 flex-1">
          <p className="font-medium text-ink">Link your calendar</p>
          <p className="text-muted">See today's and upcoming meetings here</p>
        </div>
        <Button icon={<CalendarDays size={14} />} onClick={onLink}>
          Link calendar
        </Button>
      </div>
    </Card>
  )
}

function Linked() {
  const { upcoming, isLoading } = useCalendar()
  if (!upcoming || (isLoading && !upcoming.events.length && !upcoming.error)) {
    return <Line>Checking your calendar…</Line>
  }
  if (upcoming.error === 'not_connected') return <NotConnected isGoogle={upcoming.source === 'google'} />
  if (upcoming.error) {
    return (
      <Card>
        <div className="flex items-center gap-4 px-4 py-3">
          <div className="min-w-0 flex-1">
            <p className="font-medium text-ink">Couldn't read your calendar</p>
            <p className="wrap-anywhere text-muted">{upcoming.error}</p>
          </div>
          <Button onClick={() => void loadEvents({ refresh: true })}>Retry</Button>
        </div>
      </Card>
    )
  }
  if (!upcoming.events.length) {
    return (
      <Line>
        {upcoming.unparsed
          ? 'Your calendar answered in a format we couldn’t read — try refreshing.'
          : 'No upcoming events in the next 7 days.'}
      </Line>
    )
  }
  return (
    <Card>
      <EventList events={upcoming.events} />
    </Card>
  )
}

function NotConnected({ isGoogle }: { isGoogle: boolean }) {
  return (
    <Line>
      {isGoogle ? 'Google Calendar isn’t connected yet.' : 'This calendar isn’t connected yet.'}
      {isGoogle && <LinkButton onClick={() => void setUpGoogle()}>Set up Google in Chat</LinkButton>}
      <LinkButton
        title="Reads every account in your Mac’s Calendar app, Google included, with no sign-in"
        onClick={() => void chooseCalendar('apple')}
      >
        Use Apple Calendar
      </LinkButton>
    </Line>
  )
}

function Card({ children }: { children: ReactNode }) {
  return <div className="rounded-lg border border-line bg-card shadow-card">{children}</div>
}

function Line({ children }: { children: ReactNode }) {
  return (
    <Card>
      <p className="flex flex-wrap items-center gap-x-3 gap-y-1 px-4 py-3 text-muted">{children}</p>
    </Card>
  )
}
