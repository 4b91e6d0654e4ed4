// Reminds the user of open loops. `followups/raising/` says which of them are due. The assistant checks them and words one
// message, which then waits in the outbox for a good moment.

import type { Texts } from '../../../shared/interface-language.ts'
import { list, record } from '../../../shared/untrusted.ts'
import { dropOutbox, outboxHas, queueOutbox } from '../../chat/outbox.ts'
import type { OutboxItem } from '../../chat/outbox-plan.ts'
import { readLedger } from '../../followups/ledger.ts'
import { feedbackChips } from '../../followups/loop-answers.ts'
import { followUpMode, isForced } from '../../followups/mode.ts'
import { type DueFollowUps, dueFollowUps } from '../../followups/raising/due-follow-ups.ts'
import type { DueLoop } from '../../followups/raising/pick-due.ts'
import { recordRaised } from '../../followups/raising/raises.ts'
import { applyVerdicts } from '../../followups/raising/verdicts.ts'
import { isWithin } from '../../foundation/is-within.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { isUserBusy } from '../../foundation/running-work.ts'
import { isOnlineQuick } from '../../gateway/online.ts'
import { isTurnTaken } from '../../turns/turn-slot.ts'
import { createBackOff } from '../back-off.ts'
import { queueCheckIn } from '../check-in/check-in.ts'
import { SAID_NOTHING } from '../check-in/check-in-turn.ts'
import { isBriefSoon, isCrowded, isQuietTime } from '../gates.ts'
import { isUserThere } from '../presence.ts'
import { wordFollowUps } from './follow-up-turn.ts'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
/** How often it is worked out which loops are due. */
const LOOK_MS = 5 * MINUTE_MS
/** After a turn that has left due loops unsaid. Otherwise the model would get the same loops again every few minutes. */
const UNSAID_MS = 3 * HOUR_MS
/** A message that waits for longer may no longer be true. Its loops then come due again. */
const NOTE_LIVES_MS = 3 * HOUR_MS

const MARKERS = {
  en: { usual: '📌 Follow-ups', timed: '📌 Heads-up' },
  zh: { usual: '📌 要跟进的事', timed: '📌 提个醒' },
}
const RAISED = 'follow-ups-raised'

/** There is one such message a day, so it also says how many matters it has no room for, and how to see them. */
const MORE_WAIT: Texts<(count: number) => string> = {
  en: (count) =>
    `${count} more ${count === 1 ? 'is' : 'are'} waiting. Ask me “What else is open?” to see ${count === 1 ? 'it' : 'them'}.`,
  zh: (count) => `还有 ${count} 件在等着。问我「还有什么没办？」就能看到。`,
}

const backOff = createBackOff([15, 30, 60, 120])
let lastLookAt = 0

/** Returns whether the assistant has taken a turn for it. */
export async function raiseFollowUps(): Promise<boolean> {
  if (followUpMode() === 'off' || backOff.isResting()) return false
  if (isUserBusy() || isTurnTaken() || !isOnlineQuick()) return false
  if (!isForced() && (isQuietTime() || !isUserThere())) return false
  if (isWithin(LOOK_MS, lastLookAt)) return false
  if (outboxHas({ source: 'follow-ups' })) return false
  const due = await dueFollowUps()
  // A brief mentions open loops too. One with a fixed time can't wait, neither for that nor for a better moment.
  if (due && !due.solo && !isForced() && ((await isCrowded()) || isBriefSoon())) return false
  lastLookAt = Date.now()
  if (!due) return false
  try {
    return await raise(due)
  } catch (error) {
    console.warn(`[heartbeat] follow-ups ${backOff.recordFailure(error)}`)
    return true
  }
}

async function raise(due: DueFollowUps): Promise<boolean> {
  const { picks, mode, solo, held } = due
  const note = await wordFollowUps(picks, mode)
  if (note === 'skipped') {
    // The assistant is free again in a moment, and the user may leave soon.
    lastLookAt = 0
    return false
  }
  backOff.recordSuccess()
  const { message, verdicts, proposals, language, quotesOthers, quotesMail } = note
  if (proposals.length > 0) queueCheckIn({ ...SAID_NOTHING, proposals, language })

  const closed = applyVerdicts(verdicts)
  for (const { id, state, note: why } of verdicts) {
    const what = picks.find(({ loop }) => loop.id === id)?.loop.what
    if (closed.includes(id))
      logDecision('follow-ups', { kind: 'closed-by-check', id, what, state, note: why })
  }
  const open = picks.filter(({ loop }) => !closed.includes(loop.id))
  const unsaid = verdicts.filter(({ said }) => said === false).map(({ id }) => id)
  const raised = message ? open.filter(({ loop }) => !unsaid.includes(loop.id)) : []
  if (raised.length < open.length) {
    const left = open.filter((pick) => !raised.includes(pick)).map(({ loop }) => loop)
    const [ids, whats] = [left.map(({ id }) => id), left.map(({ what }) => what)]
    logDecision('follow-ups', { kind: raised.length > 0 ? 'unsaid' : 'silent', ids, whats })
  }
  if (raised.length === 0) {
    if (open.length > 0) backOff.rest(UNSAID_MS)
    return true
  }

  const items = raised.map(({ loop, plan }) => ({
    ...{ id: loop.id, what: loop.what, kind: loop.kind, origin: loop.origin },
    ...{ slot: plan.slot, why: plan.why, lastCall: plan.lastCall },
  }))
  const facts = { solo, held, message, items }
  if (mode === 'shadow') {
    recordRaised(raised, { shadow: true })
    logDecision('follow-ups', { kind: 'would-raise', ...facts })
    return true
  }
  const ids = raised.map(({ loop }) => loop.id)
  const isNoteOfDay = raised.some(({ plan }) => !plan.solo)
  queueOutbox({
    source: 'follow-ups',
    key: 'follow-ups',
    marker: MARKERS[language][solo ? 'timed' : 'usual'],
    text: isNoteOfDay && held > 0 ? `${message}\n\n${MORE_WAIT[language](held)}` : message,
    chips: feedbackChips(ids, language),
    quotesOthers,
    quotesMail,
    solo,
    expiresAt: Date.now() + NOTE_LIVES_MS,
    effects: [{ type: RAISED, data: { picks: raised, ...facts } }],
  })
  return true
}

/** What a waiting message is about, and what to log once it was sent. It is read from a file. */
function raisedIn({ effects = [] }: OutboxItem): { picks: DueLoop[]; facts: Record<string, unknown> } {
  const { picks, ...facts } = record(effects.find(({ type }) => type === RAISED)?.data)
  return { picks: list(picks) as DueLoop[], facts }
}

/** Records the reminders once they have gone out. */
export function recordSentFollowUps(items: OutboxItem[]): void {
  for (const item of items) {
    const { picks, facts } = raisedIn(item)
    if (picks.length === 0) continue
    recordRaised(picks, { shadow: false })
    logDecision('follow-ups', { kind: 'raised', ...facts })
  }
}

/** Removes a waiting message if the user has switched follow-ups off, or has dealt with one of its loops meanwhile. */
export function dropOutdatedFollowUps(): void {
  if (!outboxHas({ source: 'follow-ups' })) return
  const isLive = followUpMode() === 'live'
  const { loops } = readLedger()
  const isAsBefore = ({ loop }: DueLoop) => {
    const now = loops.find(({ id }) => id === loop.id)
    return (
      now?.status === 'open' &&
      now.touchedAt === loop.touchedAt &&
      now.snoozedUntil === loop.snoozedUntil &&
      now.raises.length === loop.raises.length
    )
  }
  dropOutbox((item) => item.source === 'follow-ups' && !(isLive && raisedIn(item).picks.every(isAsBefore)))
}
