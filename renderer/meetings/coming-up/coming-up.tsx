/*
 * Draws the calendar section of the meetings screen from the `useCalendar` store. `ComingUp`
 * starts following the calendar and chooses by `source` between nothing, the card that offers a
 * link, and `Linked`, which turns the last answer into a loading line, an error or the list of
 * days. The buttons don't change what is shown themselves: they call functions such as
 * `loadEvents`, and the parts draw again when the store changes.
 */
import { CalendarDays, RotateCw } from 'lucide-react'
import { type ReactNode, useEffect, useId, useState } from 'react'
import { MONTHS } from '../../../src/shared/dates/calendar-words.ts'
import { shortWeekday } from '../../../src/shared/dates/day-labels.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { CALENDAR_NAMES } from '../../../src/shared/linked-calendars.ts'
import { hasService } from '../../app/session.ts'
import { useApp } from '../../app/store.ts'
import { setUpGoogle } from '../../google/set-up-google.ts'
import { useNow } from '../../ui/behaviour/use-now.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { isMac } from '../../ui/machine.ts'
import { CalendarsPopover } from './calendars-popover.tsx'
import { groupByDay } from './day-groups.ts'
import { EventList } from './event-list.tsx'
import { chooseCalendar, followCalendar, loadEvents, useCalendar } from './linked-calendar.ts'
import { ProviderPicker } from './provider-picker.tsx'

/**
 * The components take their words from `TEXTS[language]`, so a key is needed in both languages.
 */
const TEXTS = {
  en: {
    title: 'Coming up',
    change: 'switch',
    refresh: 'Refresh events',
    linkTitle: 'Link your calendar',
    linkMore: "See today's and upcoming meetings here",
    link: 'Link calendar',
    loading: 'Checking your calendar…',
    failed: "Couldn't read your calendar",
    retry: 'Retry',
    unparsed: 'Your calendar answered in a format we couldn’t read — try refreshing.',
    none: 'No upcoming events in the next 7 days.',
    noGoogle: 'Google Calendar isn’t connected yet.',
    noCalendar: 'This calendar isn’t connected yet.',
    expired: 'Google no longer accepts the sign-in.',
    setUpGoogle: 'Set up Google in Chat',
    signInAgain: 'Sign in again in Chat',
    useApple: 'Use Apple Calendar',
    useAppleMore: 'Reads every account in your Mac’s Calendar app, Google included, with no sign-in',
  },
  zh: {
    title: '接下来',
    change: '更换',
    refresh: '刷新日程',
    linkTitle: '关联你的日历',
    linkMore: '在这里看到今天和接下来的会议',
    link: '关联日历',
    loading: '正在读取你的日历…',
    failed: '没能读取你的日历',
    retry: '重试',
    unparsed: '日历返回的内容读不懂——刷新试试。',
    none: '接下来 7 天没有日程。',
    noGoogle: '还没连接 Google 日历。',
    noCalendar: '还没连接这个日历。',
    expired: 'Google 不再接受这次登录。',
    setUpGoogle: '在聊天里设置 Google',
    signInAgain: '在聊天里重新登录',
    useApple: '改用苹果日历',
    useAppleMore: '读取 Mac 上「日历」应用里的所有账号，包括 Google，不用登录',
  },
}

/** Shows the user's calendar for the next seven days, or offers to link one. */
export function ComingUp() {
  const language = useLanguage()
  const { title, change } = TEXTS[language]
  const source = useCalendar((calendar) => calendar.source)
  // Shared by the "switch" link in the header and the button of the unlinked card, which both open
  // the one `ProviderPicker` below.
  const [isPicking, setPicking] = useState(false)
  // Ties the calendar's name to the "switch" link, so that a screen reader also tells which
  // calendar would be switched.
  const nameId = useId()
  const isServiceThere = useApp(hasService)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the calendar can be read again once the local service is back
  useEffect(followCalendar, [isServiceThere])
  // An unknown source is not the same as 'off': without this line the offer to link a calendar
  // could flash up for users who already have one. The hooks stand above it because React needs
  // them in the same order on each render.
  if (!source) return null

  const pick = () => setPicking(true)
  return (
    <section aria-label={title} className="mb-9">
      <header className="mb-2 flex h-7 items-center gap-3 text-sm text-muted">
        <h2 className="mr-auto text-lg font-semibold text-ink">{title}</h2>
        {source !== 'off' && (
          <>
            <span id={nameId} className="truncate text-faint">
              {CALENDAR_NAMES[source][language]}
            </span>
            <LinkButton aria-describedby={nameId} onClick={pick}>
              {change}
            </LinkButton>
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

/**
 * Asks with `refresh: true`, and is disabled while events are loading, so that clicks can't pile
 * up requests.
 */
function RefreshButton() {
  const { refresh } = TEXTS[useLanguage()]
  const isLoading = useCalendar((calendar) => calendar.isLoading)
  return (
    <IconButton
      label={refresh}
      size="sm"
      icon={<RotateCw size={13} className={classes(isLoading && 'animate-spin')} />}
      disabled={isLoading}
      onClick={() => void loadEvents({ refresh: true })}
    />
  )
}

function UnlinkedCard({ onLink }: { onLink: () => void }) {
  const language = useLanguage()
  const { linkTitle, linkMore, link } = TEXTS[language]
  const today = useNow()
  // `getMonth` counts from 0: in March it gives 2, which picks the third of `MONTHS` in English
  // and becomes "3月" in Chinese.
  return (
    <Card>
      <div className="flex flex-wrap items-center gap-4 p-4">
        <div className="grid w-14 shrink-0 justify-items-center rounded-md border border-line bg-surface py-1.5">
          <span className="text-xs text-muted">
            {textIn(language, { en: MONTHS[today.getMonth()]!, zh: `${today.getMonth() + 1}月` })}
          </span>
          <span className="text-xl font-semibold text-ink tabular-nums">{today.getDate()}</span>
          <span className="flex items-center gap-1 text-xs text-muted">
            <span className="size-1 rounded-full bg-accent" />
            {shortWeekday(today, language)}
          </span>
        </div>
        <div className="min-w-40 flex-1">
          <p className="font-medium text-ink">{linkTitle}</p>
          <p className="text-muted">{linkMore}</p>
        </div>
        <Button icon={<CalendarDays size={14} />} onClick={onLink}>
          {link}
        </Button>
      </div>
    </Card>
  )
}

/**
 * The order of the checks matters: loading first, then the two errors with a remedy of their own,
 * then other errors, and the events last.
 */
function Linked() {
  const language = useLanguage()
  const texts = TEXTS[language]
  const now = useNow()
  const { upcoming, isLoading } = useCalendar()
  // Loading hides neither events nor an error that are already there. With three events and
  // `isLoading` true the second half is false, so the list stays while it is refreshed; with no
  // events and no error the loading line comes back.
  if (!upcoming || (isLoading && !upcoming.events.length && !upcoming.error)) {
    return <Line>{texts.loading}</Line>
  }
  // Taken from the answer and not from the chosen source, so the message fits the calendar that
  // the answer is about.
  const isGoogle = upcoming.source === 'google'
  // 'not_connected' and 'expired' are codes, not sentences. They are handled before the general
  // error card, which prints `error` as it stands.
  if (upcoming.error === 'not_connected') return <NotConnected isGoogle={isGoogle} />
  if (upcoming.error === 'expired' && isGoogle) {
    return (
      <Line>
        {texts.expired}
        <LinkButton onClick={() => void setUpGoogle()}>{texts.signInAgain}</LinkButton>
      </Line>
    )
  }
  if (upcoming.error) {
    return (
      <Card>
        <div className="flex items-center gap-4 px-4 py-3">
          <div className="min-w-0 flex-1">
            <p className="font-medium text-ink">{texts.failed}</p>
            <p className="wrap-anywhere text-muted">{upcoming.error}</p>
          </div>
          <Button onClick={() => void loadEvents({ refresh: true })}>{texts.retry}</Button>
        </div>
      </Card>
    )
  }
  // All events may be over since the calendar was read.
  const groups = groupByDay(upcoming.events, now, language)
  // Tests the groups and not `upcoming.events`: if the only event ended at 10:00 and it is 10:05,
  // the answer still holds it but `groupByDay` leaves it out. `unparsed` then keeps an answer that
  // couldn't be read apart from a week that is really empty.
  if (groups.length === 0) {
    return <Line>{upcoming.unparsed ? texts.unparsed : texts.none}</Line>
  }
  // The same `now` made the groups and goes to the list, so both agree on what is over.
  return (
    <Card>
      <EventList events={upcoming.events} groups={groups} now={now} />
    </Card>
  )
}

/**
 * The way to set up Google is offered only if Google was asked, while the switch to Apple Calendar
 * stands there for other sources too.
 */
function NotConnected({ isGoogle }: { isGoogle: boolean }) {
  const texts = TEXTS[useLanguage()]
  return (
    <Line>
      {isGoogle ? texts.noGoogle : texts.noCalendar}
      {isGoogle && <LinkButton onClick={() => void setUpGoogle()}>{texts.setUpGoogle}</LinkButton>}
      <LinkButton title={isMac ? texts.useAppleMore : undefined} onClick={() => void chooseCalendar('apple')}>
        {texts.useApple}
      </LinkButton>
    </Line>
  )
}

function Card({ children }: { children: ReactNode }) {
  return <div className="rounded-lg border border-line bg-card shadow-card">{children}</div>
}

/**
 * The children are items of a wrapping row, so a text and its buttons share a line where there is
 * room and break between items where there isn't.
 */
function Line({ children }: { children: ReactNode }) {
  return (
    <Card>
      <p className="flex flex-wrap items-center gap-x-3 gap-y-1 px-4 py-3 text-muted">{children}</p>
    </Card>
  )
}
