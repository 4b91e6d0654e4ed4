// Brings the evening review to the user on the next day, or when they are back.

import { atLocal, partOfDay, shiftDay } from '../../../shared/dates/days.ts'
import { localDateStamp } from '../../../shared/text.ts'
import { conversation } from '../../chat/conversation.ts'
import { queueOutbox } from '../../chat/outbox.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { isOnlineQuick } from '../../gateway/online.ts'
import { gatesNow, hasRoomToday, isReviewWantedNow } from '../gates.ts'
import type { PendingReview } from '../heartbeat-state.ts'
import { answerReview } from './answer-questions.ts'
import { closingLines, countHeadings, morningMessage } from './morning-message.ts'
import { changePending, dropReview, hasText, waitingReview } from './pending-review.ts'

/** After more days, nobody wants to read about that day. */
const MOST_DAYS = 5
/** Answers that are older than this may no longer be true. */
const OLD_MS = 2 * 60 * 60 * 1000

/** Returns whether the assistant has taken a turn for it. */
export async function deliverReview(): Promise<boolean> {
  const pending = waitingReview()
  if (!pending) return false
  const today = localDateStamp()
  if (today > shiftDay(pending.day, MOST_DAYS)) {
    dropReview(hasText(pending) ? 'dropped-stale' : 'lapsed-notes-only')
    return false
  }
  if (pending.day >= today && !isReviewWantedNow()) return false
  if (hasText(pending)) return deliverAnswers(pending)
  if (!pending.queuedAt) queueReview(pending)
  return false
}

async function deliverAnswers(pending: PendingReview): Promise<boolean> {
  const { queuedAt } = pending
  // A message that says "Good morning" is worded again if it still waits in the afternoon.
  if (queuedAt && partOf(queuedAt) === partOf(Date.now())) return false
  const { isForced, isBriefSoon, isQuietTime, isAway, isCrowded, isBusy, isTurnRunning } = await gatesNow()
  if (!isForced && (isBriefSoon || !hasRoomToday('review'))) {
    // At the end of a brief, or of the last message of the day, there is still room for a few lines.
    if (!queuedAt && fitsBrief(pending)) queueReview(pending)
    return false
  }
  if (!isForced && (isQuietTime || isAway || isCrowded)) return false
  if (isBusy || isTurnRunning) return false
  const isChecked = (await mayHaveChanged(pending)) && isOnlineQuick()
  if (isChecked && !(await checkAgain(pending))) return false
  const latest = waitingReview()
  if (latest) queueReview(latest)
  return isChecked
}

async function mayHaveChanged(pending: PendingReview): Promise<boolean> {
  const { message, questions, refreshedAt, reviewedAt } = pending
  if (refreshedAt || message === '' || !questions.some(({ kind }) => kind === 'follow-up')) return false
  if (Date.now() - reviewedAt > OLD_MS) return true
  // The user may just have dealt with the matter.
  const { rows } = await conversation()
  return rows.some(({ role, ts }) => role === 'user' && ts > reviewedAt)
}

const partOf = (moment: number) => partOfDay(new Date(moment).getHours())

/** A brief can end with a few lines, but it has no place for chips. */
function fitsBrief(pending: PendingReview): boolean {
  return closingLines(pending) !== null && morningMessage(pending).chips.length === 0
}

/** Returns false if the assistant was busy. The old answers are better than none if it fails. */
async function checkAgain(pending: PendingReview): Promise<boolean> {
  const { day, message, questions, zh } = pending
  const checked = await tryOrLog(`[heartbeat] the answers of ${day} could not be checked again`, () =>
    answerReview({ questions, zh, day, readOn: localDateStamp(), earlier: pending }),
  )
  if (checked === 'skipped') return false
  // Instead of the whole reply, models sometimes only say that nothing has changed.
  const isWhole = checked && countHeadings(checked.message) === countHeadings(message)
  changePending({ refreshedAt: Date.now(), ...(isWhole && checked) })
  return true
}

function queueReview(pending: PendingReview): void {
  const { marker, text, chips } = morningMessage(pending)
  const tail = closingLines(pending)
  queueOutbox({
    ...{ source: 'review', key: 'review', marker, text, chips, zh: pending.zh },
    // It tells of what was said on that day.
    quotesOthers: true,
    quotesMail: [pending, ...(pending.carried ?? [])].some(({ quotesMail }) => quotesMail),
    ...(tail ? { tail } : { leadOnly: true }),
    // Pages alone are no reason to disturb the user.
    ...(!hasText(pending) && { rideOnly: true }),
    expiresAt: atLocal(shiftDay(pending.day, MOST_DAYS + 1)),
  })
  changePending({ queuedAt: Date.now() })
}
