// What the assistant says unasked, and when: the rules alone. What waits is merged, so that it comes as one message.

export type OutboxSource = 'follow-ups' | 'approval' | 'review' | 'check-in'

export interface OutboxItem {
  id: string
  /** A later item takes the place of one with the same key. */
  key: string
  source: OutboxSource
  /** The line above the message; empty for none. */
  marker: string
  text: string
  /** What stands in the place of the text when the item rides behind another. */
  tail?: string[]
  /** Lines that begin with ">>> ". */
  chips?: string[]
  /** Tied to the clock: goes alone, and has a place of its own each day. */
  solo?: boolean
  leadOnly?: boolean
  rideOnly?: boolean
  notBefore?: number
  expiresAt: number
  createdAt: number
  /** What follows once it was said. */
  effects?: { type: string; data: unknown }[]
  zh?: boolean
}

/** Whatever may speak against saying something now. */
export interface DispatchGates {
  isBusy: boolean
  isTurnRunning: boolean
  isQuietTime: boolean
  isAway: boolean
  /** Something was said a short while ago. */
  isCrowded: boolean
  isBriefSoon: boolean
  /** A developer wants it now. */
  isForced?: boolean
  budgetLeft: number
  timedBudgetLeft: number
}

interface DispatchPlan {
  /** What makes the next message, its lead first. */
  send: OutboxItem[]
  expired: OutboxItem[]
  /** Why nothing is said; empty when nothing waits. */
  held: string
}

/** A lead and its riders. */
const MOST_MERGED = 3

const ORDER: OutboxSource[] = ['follow-ups', 'approval', 'review', 'check-in']

/** In the order in which they are said. */
function readyItems(items: OutboxItem[], now: number): OutboxItem[] {
  return items
    .filter(({ expiresAt, notBefore = 0 }) => expiresAt > now && notBefore <= now)
    .sort((a, b) => ORDER.indexOf(a.source) - ORDER.indexOf(b.source) || a.createdAt - b.createdAt)
}

/** @awaited */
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
  if (!isForced && gates.isCrowded) return hold('courtesy gap')

  const hasRoom = (left: number) => isForced || left > 0
  const solo = ready.find((item) => item.solo)
  if (solo) return hasRoom(gates.timedBudgetLeft) ? send(solo) : hold('the day has had its share')
  const leads = ready.filter(({ rideOnly }) => !rideOnly)
  if (!leads[0]) return hold('only riders')
  if (!hasRoom(gates.budgetLeft)) return hold('the day has had its share')
  if (!isForced && gates.isBriefSoon) {
    // Whatever else waits can ride the brief.
    const checkIn = leads.find(({ source }) => source === 'check-in')
    return checkIn ? send(checkIn) : hold('a brief is about to speak')
  }
  return send(...withRiders(leads[0], ready))
}

function withRiders(lead: OutboxItem, ready: OutboxItem[]): OutboxItem[] {
  const merged = [lead]
  for (const item of ready) {
    if (merged.length === MOST_MERGED) break
    if (item === lead || item.solo || item.leadOnly) continue
    // One message has one set of chips.
    if (hasChips(item) && merged.some(hasChips)) continue
    merged.push(item)
  }
  return merged
}

function hasChips({ chips = [] }: OutboxItem): boolean {
  return chips.length > 0
}

/**
 * The words of the message that a plan makes, with its chips.
 * @awaited
 */
export function mergedText([lead, ...riders]: OutboxItem[]): string {
  if (!lead) return ''
  const { chips = [] } = [lead, ...riders].find(hasChips) ?? {}
  const lines = [lead.text.trimEnd(), ...closingLines(riders)]
  return [...lines, ...(chips.length > 0 ? ['', ...chips] : [])].join('\n')
}

/** What may stand below a scheduled brief. */
export function ridersForBrief(items: OutboxItem[]): OutboxItem[] {
  return readyItems(items, Date.now())
    .filter((item) => !item.solo && !item.leadOnly && !hasChips(item))
    .slice(0, MOST_MERGED - 1)
}

/** The lines that riders add below another message. */
export function closingLines(riders: OutboxItem[]): string[] {
  return riders.flatMap(({ tail = [], text }) => {
    const lines = tail.length > 0 ? tail : text.split('\n')
    return lines.some((line) => line.trim()) ? ['', ...lines] : []
  })
}
