// Goes over the user's day once they have stepped away from the computer in the evening, or in the next morning. What is worth
// keeping becomes a page in Knowledge, and open questions are answered for the next morning. A day on which the user did
// nothing costs no request to a model.

import { desktop } from '../../../platform/desktop.ts'
import { atLocal, shiftDay } from '../../../shared/dates/days.ts'
import { errMsg, localDateStamp } from '../../../shared/text.ts'
import { searchDay } from '../../followups/finding/search-day.ts'
import { followUpMode } from '../../followups/mode.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { isUserBusy, mayBeginUnasked } from '../../foundation/running-work.ts'
import { readSetting } from '../../foundation/settings.ts'
import { ModelRefusal, modelFailure } from '../../gateway/model-failure.ts'
import { isOnlineQuick } from '../../gateway/online.ts'
import { isTurnTaken } from '../../turns/turn-slot.ts'
import { nextAllowanceAt } from '../back-off.ts'
import { heartbeatState, type ReviewRecord } from '../heartbeat-state.ts'
import { answerReview } from './answer-questions.ts'
import type { DaySource } from './conversations-of-day.ts'
import { keepForMorning } from './pending-review.ts'
import { type Day, readDay } from './read-day.ts'
import { draftPage, NoLists, planReview } from './review-plan.ts'
import { hasPage, savePage } from './save-pages.ts'
import { dayToReview, minutesSinceReviewTime, type ReviewedDay, spanToReview } from './which-day.ts'

const MINUTE_MS = 60_000
/** After an evening in which nothing had happened yet, the user may still do something. */
const EMPTY_MS = 90 * MINUTE_MS
const BUSY_MS = 5 * MINUTE_MS
const RETRY_MS = 10 * MINUTE_MS
/** The user may have to sign in first, start their model server, or make some room on the disk. */
const UNABLE_MS = 30 * MINUTE_MS
const MOST_ATTEMPTS = 3
const NEXT_TRY = 7 * 60

/** Returns whether a model was asked. */
export async function reviewDay(): Promise<boolean> {
  const target = dayToReview()
  if (!target) return false
  const { review } = heartbeatState.read()
  const known = review?.day === target.day ? review : undefined
  if (known?.doneAt || isWaiting(known)) return false
  if (isUserBusy() || isTurnTaken() || !isOnlineQuick()) return false
  if (desktop.power.idleSeconds() < idleSecondsFor(target)) return false

  if (!known) {
    // A computer that was shut down during a review may stay off for days. The user is still told about the pages.
    if (review && !review.doneAt) finish({ day: review.day, isCatchUp: true })
    const { day } = target
    heartbeatState.change((state) => {
      state.review = { day, startedAt: Date.now(), attempts: 0, imported: [] }
    })
  }
  try {
    return await goOver(target)
  } catch (error) {
    recordFailure(target, error)
    return true
  }
}

/**
 * A moment that is further away than any wait is from before the clock was set back. The longest wait is until midnight, and a day
 * can have 25 hours.
 */
function isWaiting({ retryAfter = 0 }: Partial<ReviewRecord> = {}): boolean {
  return retryAfter > Date.now() && retryAfter <= Date.now() + 26 * 60 * MINUTE_MS
}

/** For how long the user must have touched nothing. In the first two hours, they may only be having a short break. */
function idleSecondsFor({ isCatchUp }: ReviewedDay): number {
  if (isCatchUp) return 60
  return minutesSinceReviewTime() < 120 ? 10 * 60 : 15
}

async function goOver(target: ReviewedDay): Promise<boolean> {
  if (!current().questions) {
    const { from, to } = spanToReview(target, heartbeatState.read().coveredUntil)
    const day = from < to ? await readDay(target.day, { from, to }) : null
    if (!day || day.isEmpty) {
      if (target.isCatchUp || !day) finish(target, { empty: true, coveredUntil: to })
      else wait(EMPTY_MS)
      return false
    }
    if (day.isSettling) {
      wait(BUSY_MS)
      return false
    }
    beginAttempt()
    if (!(await readAndKeep(target, day, to))) return true
  } else beginAttempt()
  await answerQuestions(target)
  return true
}

/** Recorded before the model is asked, so that a day on which Ombrel crashes isn't read forever. */
function beginAttempt(): void {
  const { attempts } = current()
  if (attempts >= MOST_ATTEMPTS) throw new Error('the review was interrupted too often')
  record({ attempts: attempts + 1, startedAt: Date.now() })
}

/** Returns false if the user has switched this off meanwhile, or the account is about to change. */
async function readAndKeep(target: ReviewedDay, day: Day, to: number): Promise<boolean> {
  const { sources, questions } = await planReview(target.day, day)
  for (const key of sources) {
    if (hasPage(key)) continue
    const source: [string, DaySource] = [key, day.sources.get(key)!]
    const draft = mayGoOn() && (await draftPage(target.day, source, day.language))
    if (draft && mayGoOn()) await savePage(target, source, draft)
  }
  if (!mayGoOn()) return giveBack()
  await searchDay(day, target.day)
  // Ombrel then reminds the user of follow-ups by themselves, each on its day.
  const kept = questions.filter(({ kind }) => kind !== 'follow-up' || followUpMode() !== 'live')
  heartbeatState.change((state) => {
    Object.assign(state.review!, { questions: kept, zh: day.language === 'zh' })
    state.coveredUntil = to
  })
  return mayGoOn() || giveBack()
}

const mayGoOn = () => readSetting('heartbeat').enabled && mayBeginUnasked()

async function answerQuestions(target: ReviewedDay): Promise<void> {
  const { questions = [], zh = false } = current()
  const readOn = target.isCatchUp ? localDateStamp() : shiftDay(target.day, 1)
  const answers = questions.length > 0 ? await answerReview({ questions, zh, day: target.day, readOn }) : null
  if (answers === 'skipped') giveBack()
  else finish(target, { ...answers, empty: questions.length + current().imported.length === 0 })
}

function current(): ReviewRecord {
  return heartbeatState.read().review!
}

function record(changes: Partial<ReviewRecord>): void {
  heartbeatState.change(({ review }) => void Object.assign(review!, changes))
}

function wait(ms: number): void {
  record({ retryAfter: Date.now() + ms })
}

/** No model has read the day to the end, for a reason that has nothing to do with the day. So this attempt doesn't count. */
function giveBack(ms = BUSY_MS): false {
  record({ attempts: current().attempts - 1, retryAfter: Date.now() + ms })
  return false
}

interface Ending {
  message?: string
  quotesMail?: boolean
  empty?: boolean
  error?: string
  coveredUntil?: number
}

function finish({ day, isCatchUp }: ReviewedDay, ending: Ending = {}): void {
  const { message = '', quotesMail = false, error, empty = false, coveredUntil = 0 } = ending
  const { imported, questions = [], zh = false } = current()
  if (message || imported.length > 0) {
    const told = { day, message, quotesMail, imported }
    keepForMorning({ ...told, catchUp: isCatchUp, zh, questions, reviewedAt: Date.now() })
  }
  heartbeatState.change((state) => {
    Object.assign(state.review!, {
      doneAt: Date.now(),
      ...(empty && { empty }),
      ...(error && { error: true }),
    })
    state.coveredUntil = Math.max(state.coveredUntil, coveredUntil)
  })
  const kept = imported.length > 0 ? 'imports-only' : 'nothing'
  const outcome = error ? 'error' : empty ? 'empty' : message ? 'answered' : kept
  const imports = imported.map(({ title }) => title)
  const asked = questions.map(({ kind, q }) => `${kind}: ${q}`)
  const facts = empty ? {} : { imports, questions: asked, catchUp: isCatchUp, zh, error }
  logDecision('daily-review', { leg: 'review', day, outcome, ...facts })
  console.log(`[heartbeat] review of ${day}: ${outcome}, ${imports.length} pages, ${asked.length} questions`)
}

function recordFailure(target: ReviewedDay, reason: unknown): void {
  const error = errMsg(reason)
  const failure = modelFailure(reason)
  const hasFailed = reason instanceof ModelRefusal && reason.status >= 500
  const isUnreachable = hasFailed || failure === 'network' || failure === 'busy'
  console.warn(`[heartbeat] the review of ${target.day} failed (${failure})`)
  if (['auth', 'service', 'server', 'disk'].includes(failure)) giveBack(UNABLE_MS)
  else if (current().attempts >= MOST_ATTEMPTS) {
    // In a train or a hotel, the gateway may be out of reach for the whole evening.
    const nextMorning = atLocal(shiftDay(target.day, 1), NEXT_TRY)
    if (isUnreachable && !target.isCatchUp) record({ attempts: 0, retryAfter: nextMorning })
    else finish(target, { error })
  }
  // The day is then reviewed in the morning.
  else if (failure === 'allowance' || failure === 'payment') record({ retryAfter: nextAllowanceAt() })
  else if (isUnreachable || reason instanceof NoLists) wait(RETRY_MS)
  else finish(target, { error })
}
