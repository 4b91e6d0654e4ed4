// Offers to record the meetings of the user's calendar when they begin.

import { desktop } from '../../platform/desktop.ts'
import type { BannerPayload } from '../../shared/contract/banner.ts'
import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import { eventEnd, eventStart, lastsForDays } from '../../shared/dates/event-times.ts'
import { userHasDeclined } from '../../shared/meetings/invitees.ts'
import { errMsg } from '../../shared/text.ts'
import { EVENT_SOURCES } from '../calendar/event-sources.ts'
import { getUpcoming } from '../calendar/upcoming.ts'
import { mayBeginUnasked, runningWork } from '../foundation/running-work.ts'
import { getHeartbeatSettings, getRecordingConsentSettings } from '../foundation/settings.ts'
import { closeBanner, getBannerPayload, isBannerVisible, showBanner } from '../windows/banner-window.ts'
import { isUserThere } from './presence.ts'

const MINUTE_MS = 60_000
const FIRST_CHECK_MS = 15_000
const EARLY_MS = MINUTE_MS
const LATE_MS = 3 * MINUTE_MS
const AWAY_SECONDS = 15 * 60
/** When this much time has passed between two checks, the computer was asleep. */
const ASLEEP_MS = 150_000
/** How long a meeting is still offered whose start the computer has slept through: the user first has to unlock it. */
const WAKING_MS = 10 * MINUTE_MS

const offered = new Set<string>()
let lastCheckAt = 0
let lastSleep = { from: 0, until: 0 }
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
  rememberSleep()
  closeOldOffer()
  if (isChecking || !isWanted() || !isGoodMoment()) return
  isChecking = true
  try {
    const event = await nextToOffer()
    // The calendar can take a minute to answer.
    if (!event || !isWanted() || !isGoodMoment()) return
    // Recorded first, so that nothing that goes wrong with the banner makes it come back every minute.
    offered.add(keyOf(event))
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
  if (getBannerPayload() === latest.card) closeBanner(latest.card)
  latest = null
}

function rememberSleep(): void {
  const now = Date.now()
  if (lastCheckAt && now - lastCheckAt > ASLEEP_MS) {
    // A Mac also wakes up for a moment by itself, which doesn't end the sleep for the user.
    const isSameSleep = lastCheckAt - lastSleep.until < WAKING_MS
    lastSleep = { from: isSameSleep ? lastSleep.from : lastCheckAt, until: now }
  }
  lastCheckAt = now
}

function isWanted(): boolean {
  return mayBeginUnasked() && getHeartbeatSettings().enabled && getRecordingConsentSettings().calendarNudge
}

function isGoodMoment(): boolean {
  const isRecording = runningWork.isRecording || runningWork.isStartInFlight
  return !isRecording && !isBannerVisible() && isUserThere(AWAY_SECONDS)
}

async function nextToOffer(): Promise<CalendarEvent | null> {
  const { source, events } = await getUpcoming()
  if (source === 'off') return null
  for (const event of events) {
    if (!isBeginning(event) || offered.has(keyOf(event))) continue
    const [withPeople = event] = (await EVENT_SOURCES[source].addPeople?.([event], Date.now())) ?? []
    if (!userHasDeclined(withPeople.invitees)) return event
    offered.add(keyOf(event))
  }
  return null
}

/** The start belongs to the key, since all occurrences of a repeating event can have the same id. */
function keyOf(event: CalendarEvent): string {
  return `${event.id ?? event.title}@${eventStart(event)}`
}

function isBeginning(event: CalendarEvent): boolean {
  if (lastsForDays(event)) return false
  const [now, start] = [Date.now(), eventStart(event)]
  if (start - EARLY_MS <= now && now <= start + LATE_MS) return true
  const { from, until } = lastSleep
  const isSleptThrough = from < start && start <= until
  return isSleptThrough && now - until < WAKING_MS && now < eventEnd(event)
}
