// Twice on a working day, the assistant looks whether anything needs the user. What it wants to say waits in the outbox for a
// good moment, though not for long.

import { atLocal, isWeekend, minuteOfDay, minutesOf, shiftDay } from '../../../shared/dates/days.ts'
import { localDateStamp } from '../../../shared/text.ts'
import { proposalCard } from '../../assistant/approvals/card.ts'
import { proposalsById } from '../../assistant/approvals/proposals.ts'
import { conversation } from '../../chat/conversation.ts'
import { marksOfAll } from '../../chat/marks.ts'
import { dropOutbox, outboxHas, queueOutbox, waitingFrom } from '../../chat/outbox.ts'
import type { OutboxItem } from '../../chat/outbox-plan.ts'
import { isUserBusy } from '../../foundation/running-work.ts'
import { isOnlineQuick } from '../../gateway/online.ts'
import { createBackOff } from '../back-off.ts'
import { hasRoomToday, isCrowded, isQuietTime } from '../gates.ts'
import { heartbeatState } from '../heartbeat-state.ts'
import { isUserThere } from '../presence.ts'
import { type CheckedIn, checkIn, SAID_NOTHING } from './check-in-turn.ts'
import { hasOwnWishes, readChecklist } from './checklist.ts'
import { type Snapshot, worldSnapshot } from './world-snapshot.ts'

const MINUTE_MS = 60_000
/** When the check-ins of a working day are due, and for how many minutes each can still begin. */
const STARTS = ['10:30', '15:30'].map((time) => minutesOf(time)!)
const OPEN_MINUTES = 150
/** After this many check-ins without anything new, the assistant looks all the same: something may have been lying for days. */
const MOST_SKIPPED = 3
const CHECK_IN_LIVES_MS = 60 * MINUTE_MS
/** For how long the assistant remembers what its check-ins have said, and how much of it. */
const TOLD_LIVES_MS = 60 * 24 * 60 * MINUTE_MS
const MOST_TOLD = 30
/** After a turn that had to give way to the user. */
const GAVE_WAY_MS = 10 * MINUTE_MS

/** The calendar or a folder can't be read. The assistant then looks once, and not each time until it can be read again. */
const UNKNOWN: Snapshot = { fingerprint: 'unknown', isEmpty: false }

const backOff = createBackOff([60, 120, 240])

/** Returns whether the assistant has taken a turn for it. */
export async function checkInIfDue(): Promise<boolean> {
  const slot = slotAt(new Date())
  const state = heartbeatState.read()
  if (!slot || state.beatSlot === slot || backOff.isResting()) return false
  if (isQuietTime() || !isUserThere() || isUserBusy() || !isOnlineQuick() || (await isCrowded())) return false

  // The check-in is recorded before the model is asked, so that neither a crash nor a full disk leads to one after another.
  heartbeatState.change((next) => void Object.assign(next, { beatSlot: slot }))
  if (!hasRoomToday('check-in') || outboxHas({ source: 'check-in' })) return false
  const checklist = readChecklist()
  const snapshot = await worldSnapshot(checklist, nextStart()).catch(() => UNKNOWN)
  // "Every Friday, ask me for my hours": whether a wish of the user is due can't be seen from what has changed.
  const reason = hasOwnWishes(checklist) ? 'own wishes' : reasonToLook(snapshot, state)
  if (!reason) {
    heartbeatState.change((next) => void next.beatSkipped++)
    return false
  }
  const isDone = await look(checklist, reason)
  heartbeatState.change((next) => {
    if (isDone) Object.assign(next, { beatFingerprint: snapshot.fingerprint, beatSkipped: 0 })
    else next.beatSlot = state.beatSlot
  })
  return true
}

/** Names the check-in that can begin now, such as "2026-11-30#0". Null outside of their hours and at the weekend. */
function slotAt(date: Date): string | null {
  const minute = minuteOfDay(date)
  const index = STARTS.findLastIndex((start) => start <= minute && minute < start + OPEN_MINUTES)
  return isWeekend(date) || index < 0 ? null : `${localDateStamp(date)}#${index}`
}

/** When the next check-in is due. What can't wait until then belongs in this one. */
function nextStart(): number {
  const now = Date.now()
  for (let day = localDateStamp(); ; day = shiftDay(day, 1)) {
    if (isWeekend(new Date(atLocal(day)))) continue
    const next = STARTS.map((minutes) => atLocal(day, minutes)).find((start) => start > now)
    if (next) return next
  }
}

/** Null if the assistant would hardly find anything new, which then costs no request to the model. */
function reasonToLook(
  { fingerprint, isEmpty }: Snapshot,
  { beatFingerprint, beatSkipped }: { beatFingerprint?: string; beatSkipped: number },
): 'changed' | 'long ago' | null {
  if (beatSkipped >= MOST_SKIPPED) return 'long ago'
  return isEmpty || fingerprint === beatFingerprint ? null : 'changed'
}

/** Returns whether the assistant has finished its look. Otherwise it looks again later. */
async function look(checklist: string, reason: string): Promise<boolean> {
  try {
    const { told } = heartbeatState.read()
    const found = await checkIn({ checklist, told, nextLookAt: nextStart() })
    backOff.recordSuccess()
    console.log(`[heartbeat] check-in (${reason}): ${typeof found === 'string' ? found : 'something to say'}`)
    if (found === 'skipped') backOff.rest(GAVE_WAY_MS)
    else if (found !== 'silent') queueCheckIn(found)
    return found !== 'skipped'
  } catch (error) {
    console.warn(`[heartbeat] check-in ${backOff.recordFailure(error)}`)
    return false
  }
}

/** Prepared actions wait longer than words, since they can be approved later too. */
export function queueCheckIn({ said, chips, proposals, language, ...marks }: CheckedIn): void {
  if (proposals.length > 0) {
    const card = proposalCard(proposals, language)
    queueOutbox({
      source: 'approval',
      key: `approval:${proposals.map(({ id }) => id).join('.')}`,
      marker: said ? '' : card.marker,
      text: [said, card.text].filter(Boolean).join('\n\n'),
      chips: card.chips,
      ...marksOfAll([marks, ...proposals]),
      expiresAt: Math.min(...proposals.map(({ expiresAt }) => expiresAt)),
      zh: language === 'zh',
    })
  } else if (said) {
    queueOutbox({
      source: 'check-in',
      key: 'check-in',
      marker: '',
      text: said,
      chips: chips.map((chip) => `>>> ${chip}`),
      ...marks,
      expiresAt: Date.now() + CHECK_IN_LIVES_MS,
    })
  }
}

/** Records what the user got to read, which is said only once. */
export function recordSentCheckIn(items: OutboxItem[], at: number): void {
  const texts = items
    .filter(({ source }) => source === 'check-in' || source === 'approval')
    .map(({ text, quotesOthers, quotesMail }) => ({ at, text, quotesOthers, quotesMail }))
  if (texts.length === 0) return
  heartbeatState.change((state) => {
    const known = state.told.filter((one) => at - one.at < TOLD_LIVES_MS)
    state.told = [...known, ...texts].slice(-MOST_TOLD)
  })
}

/**
 * Removes a waiting message that was never said in time, or that may no longer be true. The assistant then looks again at the
 * next opportunity, or what it has found would be forgotten.
 */
export async function dropOutdatedCheckIn(): Promise<void> {
  const [waiting] = waitingFrom('check-in')
  if (!waiting || !(await isOutdated(waiting))) return
  takeBack(waiting)
}

function takeBack(waiting: OutboxItem): void {
  dropOutbox(({ id }) => id === waiting.id)
  heartbeatState.change((state) => {
    delete state.beatSlot
    delete state.beatFingerprint
  })
}

/**
 * To be called when something was deleted. What check-ins have told of it is in no later one, and what they were about to tell isn't
 * said. In doubt, `mayTell` is true.
 */
export function forgetInCheckIns(mayTell: (text: string) => boolean = () => true): void {
  heartbeatState.change((state) => {
    state.told = state.told.filter(({ text }) => !mayTell(text))
  })
  for (const waiting of waitingFrom('check-in')) if (mayTell(waiting.text)) takeBack(waiting)
  renewCards(mayTell)
}

async function isOutdated({ createdAt, expiresAt }: OutboxItem): Promise<boolean> {
  const now = Date.now()
  // After the clock was set back, nobody knows how long the message has waited.
  if (now < createdAt || now >= expiresAt) return true
  const { rows } = await conversation()
  // What the assistant has said since then may be the same.
  if (rows.some(({ role, ts }) => role === 'assistant' && ts > createdAt && ts <= now)) return true
  const snapshot = await worldSnapshot(readChecklist(), nextStart()).catch(() => null)
  return snapshot !== null && snapshot.fingerprint !== heartbeatState.read().beatFingerprint
}

const actionsOn = ({ key }: OutboxItem) => key.replace('approval:', '').split('.')

/**
 * Prepared actions can wait for days. What the assistant said about them is left out after an hour, since it may speak of
 * "today", or once it tells of something deleted, and so are actions that are no longer needed or for which it has become too late.
 */
export function renewCards(tellsOfDeleted: (text: string) => boolean = () => false): void {
  const now = Date.now()
  for (const card of waitingFrom('approval')) {
    const { marker, text, createdAt, zh } = card
    const hasOldWords = marker === '' && (now >= createdAt + CHECK_IN_LIVES_MS || tellsOfDeleted(text))
    const proposals = proposalsById(actionsOn(card))
    if (!hasOldWords && proposals.length === actionsOn(card).length) continue
    dropOutbox(({ id }) => id === card.id)
    if (proposals.length > 0) queueCheckIn({ ...SAID_NOTHING, proposals, language: zh ? 'zh' : 'en' })
  }
}
