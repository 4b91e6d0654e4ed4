// The rules for what the assistant says without being asked, and when. Several waiting items are merged into one message:
// the first is its lead, and the others "ride" below it.

import { type Marks, marksOfAll } from './marks.ts'

export type OutboxSource = 'follow-ups' | 'approval' | 'review' | 'check-in'

export interface OutboxItem extends Marks {
  id: string
  /** A new item replaces a waiting one with the same key. */
  key: string
  source: OutboxSource
  /** The line above the message; empty for none. */
  marker: string
  text: string
  /** The lines that replace the text when the item rides below another one. */
  tail?: string[]
  /** Lines that begin with ">>> ". */
  chips?: string[]
  /** Tied to the clock: sent alone and without a pause after the last message. One a day doesn't count towards the day's budget. */
  solo?: boolean
  /** Never rides below another item. */
  leadOnly?: boolean
  /** Never begins a message. */
  rideOnly?: boolean
  notBefore?: number
  expiresAt: number
  createdAt: number
  /** What to do once the item has been said. */
  effects?: { type: string; data: unknown }[]
  zh?: boolean
}

export interface OutboxMessage extends Marks {
  /** The line above the message; empty for none. */
  marker: string
  text: string
  chips: string[]
}

/** The reasons not to say something now. */
export interface DispatchGates {
  isBusy: boolean
  isTurnRunning: boolean
  isQuietTime: boolean
  isAway: boolean
  /** Something was said a short while ago. */
  isCrowded: boolean
  isBriefSoon: boolean
  /** The user is still to be reminded of promises today, for which the last message of the day is kept. */
  isNoteExpected?: boolean
  /** A developer wants it now. */
  isForced?: boolean
  budgetLeft: number
  timedBudgetLeft: number
}

/** The reasons that the outbox doesn't know itself. */
export type OutsideGates = Omit<DispatchGates, 'budgetLeft' | 'timedBudgetLeft'>

interface DispatchPlan {
  /** The items of the next message, its lead first. */
  send: OutboxItem[]
  expired: OutboxItem[]
  /** Why nothing is said; empty when nothing waits. */
  held: string
}

/** The most items in one message, its lead included. */
const MOST_MERGED = 3

/** The most important source first. */
const ORDER: OutboxSource[] = ['follow-ups', 'approval', 'review', 'check-in']

/** The items that may be said now, in the order in which they are said. */
function readyItems(items: OutboxItem[], now: number): OutboxItem[] {
  return items
    .filter(({ expiresAt, notBefore = 0 }) => expiresAt > now && notBefore <= now)
    .sort((a, b) => ORDER.indexOf(a.source) - ORDER.indexOf(b.source) || a.createdAt - b.createdAt)
}

/**
 * How many more messages this source may begin today. While the user is still to be reminded of promises, the last one is kept
 * for that.
 */
export function budgetFor(
  source: OutboxSource,
  { budgetLeft, isNoteExpected }: Pick<DispatchGates, 'budgetLeft' | 'isNoteExpected'>,
): number {
  return isNoteExpected && source !== 'follow-ups' ? budgetLeft - 1 : budgetLeft
}

export function planDispatch(items: OutboxItem[], gates: DispatchGates): DispatchPlan {
  const now = Date.now()
  const ready = readyItems(items, now)
  const expired = items.filter(({ expiresAt }) => expiresAt <= now)
  const hold = (held: string) => ({ send: [], expired, held })
  const send = (...merged: OutboxItem[]) => ({ send: merged, expired, held: '' })
  const { isForced } = gates

  if (ready.length === 0) return hold('')
  if (gates.isBusy) return hold('busy')
  if (gates.isTurnRunning) return hold('a turn is in flight')
  if (!isForced && gates.isQuietTime) return hold('quiet hours')
  if (!isForced && gates.isAway) return hold('away')
  const solo = ready.find((item) => item.solo)
  if (!isForced && !solo && gates.isCrowded) return hold('courtesy gap')

  const hasRoom = (left: number) => isForced || left > 0
  if (solo) return hasRoom(gates.timedBudgetLeft) ? send(solo) : hold('the day has had its share')
  const leads = ready.filter(({ rideOnly }) => !rideOnly)
  if (!leads[0]) return hold('only riders')
  if (!hasRoom(gates.budgetLeft)) return hold('the day has had its share')
  if (!hasRoom(budgetFor(leads[0].source, gates)))
    return hold('the last message of the day is for follow-ups')
  if (!isForced && gates.isBriefSoon) {
    // Everything but a check-in can be added to the brief.
    const checkIn = leads.find(({ source }) => source === 'check-in')
    return checkIn ? send(checkIn) : hold('a brief is about to speak')
  }
  return send(...withRiders(leads[0], ready))
}

function withRiders(lead: OutboxItem, ready: OutboxItem[]): OutboxItem[] {
  const merged = [lead]
  for (const item of ready) {
    // A "yes" below the message must not answer anything else than what it asks the user to approve.
    if (merged.length === MOST_MERGED || merged.at(-1)!.source === 'approval') break
    if (item === lead || item.solo || item.leadOnly) continue
    // A message can show the chips of only one item.
    if (hasChips(item) && merged.some(hasChips)) continue
    merged.push(item)
  }
  return merged
}

function hasChips({ chips = [] }: OutboxItem): boolean {
  return chips.length > 0
}

/** The message that is made of these items, its lead first. */
export function mergedMessage([lead, ...riders]: [OutboxItem, ...OutboxItem[]]): OutboxMessage {
  const { chips = [] } = [lead, ...riders].find(hasChips) ?? {}
  return {
    marker: lead.marker,
    text: [lead.text.trimEnd(), ...closingLines(riders)].join('\n').trim(),
    chips: chips.map((chip) => chip.replace(/^>>> /, '')),
    ...marksOfAll([lead, ...riders]),
  }
}

/** The items that can be added to the end of a scheduled brief. */
export function ridersForBrief(items: OutboxItem[]): OutboxItem[] {
  return readyItems(items, Date.now())
    .filter((item) => !item.solo && !item.leadOnly && !hasChips(item))
    .slice(0, MOST_MERGED - 1)
}

/** The lines that riders add to the end of a message. */
export function closingLines(riders: OutboxItem[]): string[] {
  return riders.flatMap(({ tail = [], text }) => {
    const lines = tail.length > 0 ? tail : text.split('\n')
    return lines.some((line) => line.trim()) ? ['', ...lines] : []
  })
}
