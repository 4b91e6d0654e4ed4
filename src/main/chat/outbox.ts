// What the assistant wants to say without being asked waits here for a good moment. What it has said is recorded too, so
// that it doesn't say too much in a day.

import { randomBytes } from 'node:crypto'
import { list, record } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { createHook } from '../foundation/hook.ts'
import { logDecision } from '../foundation/log/evaluation-log.ts'
import { readSetting } from '../foundation/settings.ts'
import { stateFile } from '../foundation/state-file.ts'
import { type Marks, marksOfAll, storedMarks } from './marks.ts'
import { dailyBudget, type OutboxSent, type Rating, ratedMessage, sentToday } from './outbox-budget.ts'
import {
  closingLines,
  mergedMessage,
  type OutboxItem,
  type OutboxMessage,
  type OutboxSource,
  type OutsideGates,
  planDispatch,
  ridersForBrief,
} from './outbox-plan.ts'

/** Emitted when these items were said. */
export const outboxSent = createHook<[items: OutboxItem[], at: number]>()

const SENT_LIVES_MS = 45 * 24 * 60 * 60 * 1000

interface Outbox {
  v: 1
  items: OutboxItem[]
  sent: OutboxSent[]
}

const file = stateFile<Outbox>(
  () => dataPath('bot', 'outbox.json'),
  ({ items, sent }) => ({
    v: 1,
    items: list(items)
      .filter(isItem)
      .map((item) => ({ ...item, ...storedMarks(item) })),
    sent: list(sent).filter(isSent),
  }),
)

function isItem(stored: unknown): stored is OutboxItem {
  const { id, text, expiresAt } = record(stored)
  return typeof id === 'string' && typeof text === 'string' && typeof expiresAt === 'number'
}

function isSent(stored: unknown): stored is OutboxSent {
  const { at, sources } = record(stored)
  return typeof at === 'number' && at >= Date.now() - SENT_LIVES_MS && Array.isArray(sources)
}

/** Queues something to say and returns its id. A waiting item with the same key is replaced. */
export function queueOutbox(wanted: Omit<OutboxItem, 'id' | 'createdAt'> & { createdAt?: number }): string {
  const item = { createdAt: Date.now(), ...wanted, id: randomBytes(6).toString('hex') }
  file.change((outbox) => {
    outbox.items = [...outbox.items.filter(({ key }) => key !== item.key), item]
  })
  const { id, source, key, solo = false, rideOnly = false } = item
  logDecision('outbox', { kind: 'queued', id, source, key, solo, rideOnly })
  return id
}

/** Whether an item with this key, or from this source, is still waiting. */
export function outboxHas(sought: { key: string } | { source: OutboxSource }): boolean {
  return file
    .read()
    .items.some(
      (item) =>
        item.expiresAt > Date.now() &&
        ('key' in sought ? item.key === sought.key : item.source === sought.source),
    )
}

/** Returns what waits from this source, with what has expired since the last message was taken. */
export function waitingFrom(source: OutboxSource): OutboxItem[] {
  return file.read().items.filter((item) => item.source === source)
}

/** Removes waiting items that need not be said any more. */
export function dropOutbox(isNeedless: (item: OutboxItem) => boolean): void {
  if (!file.read().items.some(isNeedless)) return
  file.change((outbox) => {
    outbox.items = outbox.items.filter((item) => !isNeedless(item))
  })
}

/**
 * How many more messages may be sent today. One a day that is tied to the clock (`isTimed`) may come on top of the
 * budget, to which all others of them count.
 */
export function outboxBudgetLeft({ isTimed = false } = {}): number {
  const { sent } = file.read()
  const timed = sentToday(sent, true)
  const ordinary = Math.max(0, dailyBudget(sent) - sentToday(sent, false) - Math.max(0, timed - 1))
  return isTimed ? Math.max(0, 1 - timed) + ordinary : ordinary
}

/**
 * Records how the user reacted to the last message: by tapping a chip of this source or, without a source, by writing.
 */
export function rateOutbox(rating: Rating, source?: OutboxSource): void {
  if (!ratedMessage(file.read().sent, source)) return
  file.change(({ sent }) => {
    ratedMessage(sent, source)!.rating = rating
  })
  logDecision('outbox', { kind: 'rated', rating, source: source ?? 'answer' })
}

export function isOutboxEmpty(): boolean {
  return file.read().items.length === 0
}

let lastHeld = ''

/**
 * Says the next message with `post`, if anything may be said now. It stays here until it was said. After a crash in between, `post`
 * gets the same message again: `since` is when it was queued.
 */
export async function sayNext(
  gates: OutsideGates,
  post: (message: OutboxMessage, since: number) => Promise<void>,
): Promise<void> {
  const { items } = file.read()
  const budgets = { budgetLeft: outboxBudgetLeft(), timedBudgetLeft: outboxBudgetLeft({ isTimed: true }) }
  const { send, expired, held } = planDispatch(items, { ...gates, ...budgets })
  if (expired.length > 0) {
    dropOutbox(({ id }) => expired.some((item) => item.id === id))
    for (const { id, source } of expired) logDecision('outbox', { kind: 'expired', id, source })
  }
  if (held && held !== lastHeld) console.log(`[outbox] holding ${items.length} — ${held}`)
  lastHeld = held
  const [lead, ...riders] = send
  if (!lead) return
  await post(mergedMessage([lead, ...riders]), lead.createdAt)
  recordSent(send, { counted: true, ...(lead.solo && { solo: true }) })
  const [sources, ids] = [send.map(({ source }) => source), send.map(({ id }) => id)]
  logDecision('outbox', { kind: 'sent', sources, ids, merged: send.length, solo: lead.solo === true })
  console.log(`[outbox] sent ${sources.join(' + ')}`)
}

interface BriefRiders {
  marks: Marks
  lines: string[]
  /** To be called once the brief has reached the user. */
  recordSaid(): void
}

/** Returns the lines to add to the end of a scheduled brief, if there are any. */
export function ridersOfBrief(): BriefRiders | null {
  // Nothing that waits is said while the user has switched off what comes unasked.
  const riders = readSetting('heartbeat').enabled ? ridersForBrief(file.read().items) : []
  const lines = closingLines(riders)
  if (lines.length === 0) return null
  return {
    lines,
    marks: marksOfAll(riders),
    recordSaid() {
      recordSent(riders, { counted: false })
      const sources = riders.map(({ source }) => source)
      logDecision('outbox', { kind: 'rode-brief', sources, ids: riders.map(({ id }) => id) })
      console.log(`[outbox] ${sources.join(' + ')} rode the brief`)
    },
  }
}

function recordSent(items: OutboxItem[], kind: Pick<OutboxSent, 'counted' | 'solo'>): void {
  const at = Date.now()
  const ids = new Set(items.map(({ id }) => id))
  const sources = [...new Set(items.map(({ source }) => source))]
  file.change((outbox) => {
    outbox.items = outbox.items.filter(({ id }) => !ids.has(id))
    outbox.sent = [...outbox.sent, { at, sources, ...kind }]
  })
  outboxSent.emit(items, at)
}
