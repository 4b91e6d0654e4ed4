// The small card in the corner of the screen. It offers something, such as recording a call that has just begun, and closes by
// itself.

import { AlarmClock, Check, Mic, Video, X } from 'lucide-react'
import { type MouseEvent, type ReactElement, type ReactNode, useEffect, useState } from 'react'
import type { BannerPayload } from '../../src/shared/contract/banner.ts'
import type { StartResult } from '../../src/shared/contract/calendar.ts'
import { messageTime, timeLeft, timeOfDay } from '../../src/shared/dates/day-labels.ts'
import { dayOf } from '../../src/shared/dates/days.ts'
import type { retold } from '../../src/shared/dates/retold.ts'
import { mayGoOn } from '../../src/shared/meetings/meeting-status.ts'
import { shownTitle } from '../../src/shared/meetings/shown-title.ts'
import { followState } from '../app/late-answers.ts'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { ombrel } from '../ombrel.ts'
import { useNow } from '../ui/behaviour/use-now.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { Countdown } from '../ui/countdown.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { languageNow, useLanguage } from '../ui/language.ts'

const SHOWN_MS = 15_000
/** The offer to send notes stays longer, because the user has to think about it. */
const NOTES_SHOWN_MS = 30_000

/** The colours and symbols by which people recognize the meeting applications. */
const BRAND: Record<string, { color: string; glyph: ReactNode }> = {
  Zoom: { color: '#2D8CFF', glyph: <Video size={11} aria-hidden /> },
  'Google Meet': { color: '#00897B', glyph: 'M' },
  'Microsoft Teams': { color: '#6264A7', glyph: 'T' },
  Feishu: { color: '#3370FF', glyph: '飞' },
  Lark: { color: '#3370FF', glyph: 'L' },
  FaceTime: { color: '#34C759', glyph: <Video size={11} aria-hidden /> },
}

const TEXTS = {
  en: {
    notNow: 'Not now',
    starting: 'Starting…',
    again: 'Try again',
    notStarted: "Couldn't start — try again.",
    sendNotes: (count: number) =>
      `Notes ready — send to ${count === 1 ? 'the one person' : `${count} people`} on the invite?`,
    notesStay: 'Not now — it stays on the meeting page',
    review: 'Review',
    startsNow: 'Starting now',
    startedAt: (time: string) => `Started at ${time}`,
    join: 'Join & record',
    joinMore: 'Open the call and start meeting notes',
    record: 'Record',
    recordMore: 'Start meeting notes',
    silence: 'Nobody is speaking — recording ends in',
    letEnd: 'Let it end',
    keepOn: 'Keep recording',
    ended: 'Recording ended — nobody had spoken for a while',
    isOver: 'It is over',
    recordOn: 'Record on',
    dismiss: 'Dismiss',
    openChat: 'Open in Chat',
    open: 'Open',
    call: (app: string) => (app ? `${app} call detected` : 'Meeting detected'),
    takeNotes: 'Take notes with Ombrel?',
    start: 'Start',
  },
  zh: {
    notNow: '以后再说',
    starting: '正在开始…',
    again: '重试',
    notStarted: '没能开始，请再试一次。',
    sendNotes: (count: number) => `纪要写好了，发给受邀的 ${count} 人吗？`,
    notesStay: '以后再说——在会议页面上随时可以发',
    review: '查看',
    startsNow: '现在开始',
    startedAt: (time: string) => `${time} 已经开始`,
    join: '加入并录音',
    joinMore: '打开通话，并开始记录这场会议',
    record: '录音',
    recordMore: '开始记录这场会议',
    silence: '没人说话，录音还剩',
    letEnd: '让它结束',
    keepOn: '继续录音',
    ended: '一直没人说话，录音已结束',
    isOver: '会议已经结束',
    recordOn: '接着录',
    dismiss: '关闭',
    openChat: '在聊天里打开',
    open: '打开',
    call: (app: string) => (app ? `检测到 ${app} 通话` : '检测到会议'),
    takeNotes: '让 Ombrel 做笔记吗？',
    start: '开始',
  },
}

export function BannerWindow() {
  const { payload, number } = useNewestCard()
  // A new `key` for each card, so that it slides in again and nothing of the last one's state is left.
  return payload && <BannerCard key={number} payload={payload} />
}

function BannerCard({ payload }: { payload: BannerPayload }): ReactElement {
  const { starting, startError, start } = useStart()

  /** How often the time of this card has started. */
  const [rounds, setRounds] = useState(1)

  // The time starts again when a recording could not be started, and when the user was away while the card was shown.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each round starts the timer again
  useEffect(() => {
    // The card with a countdown is closed by the core.
    if (starting || payload.kind === 'silence') return
    const expire = () =>
      ombrel.banner.expire().then(
        (isOver) => isOver || setRounds((count) => count + 1),
        () => {},
      )
    const timer = setTimeout(expire, payload.kind === 'notes' ? NOTES_SHOWN_MS : SHOWN_MS)
    return () => clearTimeout(timer)
  }, [payload, starting, rounds])

  switch (payload.kind) {
    case 'notes':
      return <NotesCard {...payload} />
    case 'calendar':
      return <CalendarCard {...payload} {...{ starting, startError, start }} />
    case 'silence':
      return <SilenceCard {...payload} keepGoing={start} />
    case 'ended':
      return <EndedCard {...payload} {...{ starting, startError, start }} />
    case 'reminder':
      return <ReminderCard {...payload} />
    case 'meeting':
      return <MeetingCard app={payload.app} {...{ starting, startError, start }} />
  }
}

function dismiss() {
  ombrel.banner.dismiss().catch(() => {})
}

interface Shown {
  /** Null until the core has answered. */
  payload: BannerPayload | null
  /** The number of cards that this window has shown so far. */
  number: number
}

function useNewestCard(): Shown {
  const [shown, setShown] = useState<Shown>({ payload: null, number: 0 })
  useEffect(() => {
    const show = (payload: BannerPayload) => setShown(({ number }) => ({ payload, number: number + 1 }))
    const ask = () => ombrel.banner.info().catch(() => ({ kind: 'meeting', app: '' }) as const)
    return followState(ask, ombrel.banner.onPayload, show)
  }, [])
  return shown
}

interface Start {
  starting: boolean
  /** Why the last attempt has failed; otherwise empty. */
  startError: string
  start: () => void
}

/** Starts the recording that the card offers. */
function useStart(): Start {
  const [state, setState] = useState({ starting: false, startError: '' })

  async function start() {
    setState({ starting: true, startError: '' })
    const result: StartResult = await ombrel.banner.start().catch(() => ({ ok: false }))
    const isFailure = !result.ok && !result.cancelled
    const startError = isFailure ? (result.error ?? TEXTS[languageNow()].notStarted) : ''
    setState({ starting: false, startError })
  }

  return { ...state, start }
}

function MeetingTitle({ title }: { title: string }) {
  return <p className="truncate">{shownTitle(title, useLanguage())}</p>
}

function NotesCard({ title, count }: { title: string; count: number }) {
  const texts = TEXTS[useLanguage()]
  return (
    <Card
      badge={<Badge className="bg-success text-surface" glyph={<Check size={11} aria-hidden />} />}
      title={<MeetingTitle title={title} />}
      text={texts.sendNotes(count)}
      closeLabel={texts.notesStay}
    >
      <Button variant="primary" onClick={() => void ombrel.banner.openNotes()}>
        {texts.review}
      </Button>
    </Card>
  )
}

const LATE_MS = 3 * 60_000

function CalendarCard({ title, meetingUrl, startsAt, starting, startError, start }: CalendarOffer & Start) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // The card stays while the user is away, and a meeting is also offered when the computer has slept through its start.
  const isLate = useNow().getTime() - startsAt > LATE_MS
  const Icon = meetingUrl ? Video : Mic
  return (
    <Card
      badge={<Badge className="bg-accent text-on-accent" glyph={<AlarmClock size={11} aria-hidden />} />}
      title={
        <p title={title} className="line-clamp-2 wrap-anywhere">
          {shownTitle(title, language)}
        </p>
      }
      text={startError || (isLate ? texts.startedAt(timeOfDay(new Date(startsAt))) : texts.startsNow)}
      closeLabel={texts.notNow}
    >
      <Button
        variant="accent"
        icon={<Icon size={14} aria-hidden />}
        title={meetingUrl ? texts.joinMore : texts.recordMore}
        busy={starting}
        onClick={start}
      >
        {starting ? texts.starting : meetingUrl ? texts.join : texts.record}
      </Button>
    </Card>
  )
}

interface CalendarOffer {
  title: string
  meetingUrl?: string
  startsAt: number
}

const SECOND_MS = 1000

function SilenceCard({ title, endsAt, keepGoing }: { title: string; endsAt: number; keepGoing: () => void }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const now = useNow(SECOND_MS).getTime()
  return (
    <Card
      badge={<Badge className="bg-accent text-on-accent" glyph={<Mic size={11} aria-hidden />} />}
      title={<MeetingTitle title={title} />}
      text={texts.silence}
      timeLeft={timeLeft(endsAt - now, language)}
      closeLabel={texts.letEnd}
    >
      <Button variant="accent" onClick={keepGoing}>
        {texts.keepOn}
      </Button>
    </Card>
  )
}

function EndedCard({ title, endedAt, starting, startError, start }: Ended & Start) {
  const texts = TEXTS[useLanguage()]
  // Right after the computer has woken up, the card must already know how late it is.
  const goesOn = mayGoOn(endedAt, useNow(SECOND_MS).getTime())
  return (
    <Card
      badge={<Badge className="bg-success text-surface" glyph={<Check size={11} aria-hidden />} />}
      title={<MeetingTitle title={title} />}
      text={startError || texts.ended}
      closeLabel={texts.isOver}
    >
      <Button variant="accent" icon={<Mic size={14} aria-hidden />} busy={starting} onClick={start}>
        {starting ? texts.starting : goesOn ? texts.recordOn : texts.record}
      </Button>
    </Card>
  )
}

type Ended = Pick<Extract<BannerPayload, { kind: 'ended' }>, 'title' | 'endedAt'>

/**
 * A card may stay overnight. Returns whether it was written on another day, and a function that corrects words such as "tomorrow"
 * in its text.
 */
function useOtherDay(at: number): [isOtherDay: boolean, retell: (text: string) => string] {
  const now = useNow()
  const isOtherDay = dayOf(at) !== dayOf(now.getTime())
  const [retell, setRetell] = useState<typeof retold | null>(null)
  // Few cards are still there on the next day, so the others do without this code.
  useEffect(() => {
    if (isOtherDay)
      void import('../../src/shared/dates/retold.ts').then((dates) => setRetell(() => dates.retold))
  }, [isOtherDay])
  return [isOtherDay, (text) => retell?.(text, new Date(at), now) ?? text]
}

type Reminder = Omit<Extract<BannerPayload, { kind: 'reminder' }>, 'kind'>

function ReminderCard({ at, leadsElsewhere, ...said }: Reminder) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const [isOtherDay, retell] = useOtherDay(at)
  const [title, text] = [retell(said.title), retell(said.text)]
  // If the text ends with the title, the title is not shown a second time, and the text gets more room.
  const isTitleAll = text.endsWith(title)
  return (
    <Card
      badge={<Badge className="bg-accent text-on-accent" glyph={<AlarmClock size={11} aria-hidden />} />}
      title={
        isTitleAll ? (
          <p className="line-clamp-3 text-pretty wrap-anywhere">{text}</p>
        ) : (
          <p className="truncate">{title}</p>
        )
      }
      text={[isOtherDay && messageTime(at, language), !isTitleAll && text].filter(Boolean).join(' · ')}
      closeLabel={texts.dismiss}
      onOpen={{
        label: leadsElsewhere ? texts.open : texts.openChat,
        run: () => void ombrel.banner.openChat(),
      }}
    />
  )
}

function MeetingCard({ app, starting, startError, start }: { app: string } & Start) {
  const texts = TEXTS[useLanguage()]
  const brand = BRAND[app]
  return (
    <Card
      badge={
        brand ? (
          <Badge className="text-white" color={brand.color} glyph={brand.glyph} />
        ) : (
          <Badge className="bg-accent text-surface" glyph={<Mic size={11} aria-hidden />} />
        )
      }
      title={<p className="truncate">{texts.call(app)}</p>}
      text={startError || texts.takeNotes}
      closeLabel={texts.notNow}
    >
      <Button variant="accent" icon={<Mic size={14} aria-hidden />} busy={starting} onClick={start}>
        {starting ? texts.starting : startError ? texts.again : texts.start}
      </Button>
    </Card>
  )
}

function Badge({ className, color, glyph }: { className: string; color?: string; glyph: ReactNode }) {
  return (
    <span
      className={classes(
        'absolute -right-1 -bottom-1 grid size-5 place-items-center rounded-sm border-2 border-surface text-xs font-semibold',
        className,
      )}
      style={{ backgroundColor: color }}
    >
      {glyph}
    </span>
  )
}

interface CardProps {
  badge: ReactNode
  title: ReactNode
  text: string
  timeLeft?: string
  closeLabel: string
  /** Makes the whole card a button. */
  onOpen?: { label: string; run: () => void }
  children?: ReactNode
}

/**
 * Ignores the second click of a double click. The core replaces the card after the first one, so the second would close the next
 * card before anybody has seen it.
 */
function once(act: () => void) {
  return (event: MouseEvent) => {
    if (event.detail < 2) act()
  }
}

function Card({ badge, title, text, timeLeft, closeLabel, onOpen, children }: CardProps) {
  return (
    <div className="h-full px-2 pt-1.5 pb-2.5">
      <article className="relative flex h-full animate-arrive items-center gap-2.5 rounded-xl bg-surface pr-2 pl-3 shadow-float">
        {onOpen && (
          <button
            type="button"
            title={onOpen.label}
            aria-label={onOpen.label}
            onClick={once(onOpen.run)}
            className="absolute inset-0 rounded-xl transition-colors hover:bg-ink/4"
          />
        )}
        <span className="pointer-events-none relative shrink-0">
          <BotAvatar size={34} />
          {badge}
        </span>
        {/* An alert, so that screen readers read the card although the user is working elsewhere. */}
        <div role="alert" className="pointer-events-none relative min-w-0 flex-1">
          <div className="font-semibold text-ink">{title}</div>
          <p
            title={text}
            // If the whole card is a button, a click on the text has to reach it.
            className={`line-clamp-2 text-sm wrap-anywhere text-muted ${onOpen ? '' : 'pointer-events-auto'}`}
          >
            {text} {timeLeft && <Countdown>{timeLeft}</Countdown>}
          </p>
        </div>
        {children}
        <IconButton
          label={closeLabel}
          size="sm"
          icon={<X size={14} />}
          onClick={once(dismiss)}
          isRound
          className="relative"
        />
      </article>
    </div>
  )
}
