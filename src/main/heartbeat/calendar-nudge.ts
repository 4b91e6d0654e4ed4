// Offers to record the meetings of the user's calendar when they begin. This needs a clock of its own, since the heartbeat rests
// after the computer has woken up.

import { desktop } from '../../platform/desktop.ts'
import type { BannerPayload } from '../../shared/contract/banner.ts'
import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import { eventEnd, eventStart, lastsForDays } from '../../shared/dates/event-times.ts'
import { userHasDeclined } from '../../shared/meetings/invitees.ts'
import { errMsg } from '../../shared/text.ts'
import { EVENT_SOURCES } from '../calendar/event-sources.ts'
import { fetchEvents, getUpcoming } from '../calendar/upcoming.ts'
import { isRecordingOn, mayBeginUnasked } from '../foundation/running-work.ts'
import { readSetting } from '../foundation/settings.ts'
import { closeBanner, isOfferOpen, showBanner } from '../windows/banner-window.ts'
import { heartbeatState } from './heartbeat-state.ts'
import { isUserThere } from './presence.ts'

const MINUTE_MS = 60_000
const FIRST_CHECK_MS = 15_000
const EARLY_MS = MINUTE_MS
const LATE_MS = 3 * MINUTE_MS
const AWAY_SECONDS = 15 * 60
/** When this much time has passed between two checks, the computer was asleep, or a card has waited for the user. */
const PAUSE_MS = 150_000
/** How long a meeting is still offered that began in a pause: the user first has to unlock the computer. */
const WAKING_MS = 10 * MINUTE_MS
/** More meetings than can begin while one of them is still offered. */
const REMEMBERED_OFFERS = 50

let lastCheckAt = 0
let lastPause = { from: 0, until: 0 }
let isChecking = false
/** The latest offer, which stays on the screen while the user is away. */
let latest: { card: BannerPayload; endsAt: number } | null = null

export function startCalendarNudge(): void {
  setInterval(offerToRecord, MINUTE_MS).unref()
  setTimeout(offerToRecord, FIRST_CHECK_MS).unref()
  desktop.on('resume', () => void offerToRecord())
}

/** Offers one meeting that begins now. The next one has to wait until the user has dealt with it. */
export async function offerToRecord(): Promise<void> {
  closeOldOffer()
  // Of two meetings at once, the second is offered when the card of the first is closed, however long that takes.
  if (!isOfferOpen()) rememberPause()
  if (isChecking || !isWanted() || !isGoodMoment()) return
  isChecking = true
  try {
    const event = await nextToOffer()
    // The calendar can take a minute to answer.
    if (!event || !isWanted() || !isGoodMoment()) return
    // Recorded first, so that nothing that goes wrong with the banner makes it come back every minute.
    recordOffer(event)
    const { title, attendees = [], meetingUrl } = event
    const card: BannerPayload = {
      ...{ kind: 'calendar', title, participants: attendees, startsAt: eventStart(event) },
      ...(meetingUrl && { meetingUrl }),
    }
    latest = { card, endsAt: eventEnd(event) }
    showBanner(card)
  } catch (error) {
    console.warn(`[calendar] no meeting could be offered: ${errMsg(error)}`)
  } finally {
    isChecking = false
  }
}

/** Nobody who comes back after a meeting wants to read that it is starting now. */
function closeOldOffer(): void {
  if (!latest || Date.now() < latest.endsAt) return
  closeBanner(latest.card)
  latest = null
}

function rememberPause(): void {
  const now = Date.now()
  if (lastCheckAt && now - lastCheckAt > PAUSE_MS) {
    // A Mac also wakes up for a moment by itself, which doesn't end the sleep for the user.
    const isSamePause = isWaking(lastCheckAt)
    lastPause = { from: isSamePause ? lastPause.from : lastCheckAt, until: now }
  }
  lastCheckAt = now
}

/** Whether a moment is shortly after the last pause. The absolute value is for a clock that was set back. */
function isWaking(moment: number): boolean {
  return Math.abs(moment - lastPause.until) < WAKING_MS
}

function isWanted(): boolean {
  return mayBeginUnasked() && readSetting('calendarNudge')
}

function isGoodMoment(): boolean {
  return !isRecordingOn() && !isOfferOpen() && isUserThere(AWAY_SECONDS)
}

async function nextToOffer(): Promise<CalendarEvent | null> {
  const known = await getUpcoming()
  if (!known.events.some(isToOffer)) return null
  // In the minutes since the calendar was read, the event may have been moved, cancelled or declined.
  const fresh = await fetchEvents(1)
  const { source, events } = fresh.error ? known : fresh
  if (source === 'off') return null
  for (const event of events.filter(isToOffer)) {
    const [withPeople = event] = (await EVENT_SOURCES[source].addPeople?.([event], Date.now())) ?? []
    if (!userHasDeclined(withPeople.invitees)) return event
    recordOffer(event)
  }
  return null
}

function isToOffer(event: CalendarEvent): boolean {
  if (event.isOthers || !isBeginning(event)) return false
  const { offeredEvents } = heartbeatState.read()
  return !keysOf(event).some((key) => offeredEvents.includes(key))
}

function recordOffer(event: CalendarEvent): void {
  heartbeatState.change((state) => {
    state.offeredEvents = [...state.offeredEvents, ...keysOf(event)].slice(-REMEMBERED_OFFERS)
  })
}

/**
 * Events with a key in common are the same meeting, which may be in two calendars of the user. The start belongs to the keys, since
 * all occurrences of a repeating event can have the same id.
 */
function keysOf(event: CalendarEvent): string[] {
  const { id, title } = event
  return [...(id ? [id] : []), title].map((name) => `${name}@${eventStart(event)}`)
}

function isBeginning(event: CalendarEvent): boolean {
  if (lastsForDays(event)) return false
  const [now, start] = [Date.now(), eventStart(event)]
  if (start - EARLY_MS <= now && now <= start + LATE_MS) return true
  const { from, until } = lastPause
  const wasMissed = from < start + LATE_MS && start <= until
  return wasMissed && isWaking(now) && now < eventEnd(event)
}
