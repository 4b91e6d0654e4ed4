// Keeps the calls that wait for the user's go-ahead, with the answer that asks for it. A "yes" to anything else, or one
// that comes too late, doesn't carry them out: the user is then asked again.

import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { conversation } from '../../chat/conversation.ts'
import { pushToAll } from '../../windows/push.ts'
import { isGoAhead, rowToApprove } from '../conversation/go-ahead.ts'
import { destinationOf, stillGoesTo } from '../skills/destination.ts'
import { isYes } from '../trust/users-wish.ts'
import type { HeldCall } from '../turn.ts'
import { closedCard, idOfCard } from './card.ts'
import { isSameAction } from './superseded.ts'

/** After that, nobody knows what a typed "yes" means. A tapped button stands below what it does. */
const LONGEST_WAIT_MS = 15 * 60_000

interface Question {
  /** `destination` tells where the call would have gone. */
  calls: { call: HeldCall; destination: string[] }[]
  /** The timestamp of the answer that asks for the go-ahead. */
  askedAt: number
}

/** Oldest first. There can be several, since scheduled tasks may ask too while the user is away. */
let waiting: Question[] = []

/** Keeps calls until the user reacts to the answer in this row, which asks for the go-ahead. */
export function holdCalls(calls: HeldCall[], { ts }: BotMessage): void {
  if (calls.length === 0) return
  waiting.push({ calls: calls.map((call) => ({ call, destination: destinationOf(call) })), askedAt: ts })
}

/** The card whose button was tapped. The page then sends a "yes", which means this card, whatever stands below it. */
let tapped: string | null = null
export function tapCard(id: string): void {
  tapped = id
}
export const isCardTapped = () => tapped !== null

/** The ids of the actions for which a row asks with a button of its own. */
export function preparedIn({ suggestions = [] }: BotMessage): string[] {
  const [ids = ''] = suggestions.flatMap((chip) => /^\[act_ok:([a-z.]+)\]/.exec(chip)?.[1] ?? [])
  return ids.split('.').filter(Boolean)
}

/**
 * Whether the newest message says "yes" while a card above it waits for that: one of calls in the conversation, or of actions that were
 * prepared while the user was away.
 */
export async function approvesCard(rows: readonly BotMessage[]): Promise<'held' | 'prepared' | null> {
  const above = rows.slice(0, -1)
  const unanswered = above.slice(above.findLastIndex(({ role }) => role === 'user') + 1)
  const isHeld = unanswered.some(({ asksGoAhead }) => asksGoAhead)
  const prepared = unanswered.map(preparedIn).findLast((ids) => ids.length > 0)
  const count = isHeld ? (waiting.at(-1)?.calls.length ?? 1) : prepared?.length
  if (!count || !(await isYes(rows.at(-1)!.content, count))) return null
  return isHeld ? 'held' : 'prepared'
}

export interface Decision {
  approved: HeldCall[]
  /** Calls that the user may have meant. They must be asked again. */
  expired: HeldCall[]
  /** Calls that the user has just seen on a card, and answered with something else than "yes". */
  declined: HeldCall[]
  /** Whether the user means calls that are no longer kept: Ombrel was closed since, or an earlier "yes" got no answer. */
  areGone: boolean
  /** The conversation, in which the cards of all these calls say what came of them. */
  rows: readonly BotMessage[]
}

/**
 * Returns what the user's newest message approves. Whatever the message says, all calls from before it are then
 * forgotten. So this must not be called for scheduled tasks, which aren't a reaction of the user. `isYes` is set for a "yes" in
 * words that `isGoAhead` doesn't know.
 */
export function takeHeldCalls(rows: readonly BotMessage[], isYes = false): Decision {
  const answer = rows.at(-1)!
  // A scheduled task may have added its result after the message was written, although it stands before the message here.
  const seen = rows.filter(({ ts }) => ts < answer.ts)
  const asked = waiting.filter(({ askedAt }) => seen.some(({ ts }) => ts === askedAt))
  waiting = waiting.filter(({ askedAt }) => askedAt > answer.ts)
  const chosen = tapped
  tapped = null
  if (!isYes && !isGoAhead(answer.content)) {
    const declined = asked.flatMap(({ calls }) => calls.map(({ call }) => call))
    return { approved: [], expired: [], declined, areGone: false, rows: closeCards(rows, seen, asked) }
  }

  const meant = rowToApprove(seen, answer.ts)
  const isMeant = ({ calls, askedAt }: Question) =>
    chosen === null ? askedAt === meant?.ts : chosen === idOfCard(calls.map(({ call }) => call))
  const isApproved = (question: Question) =>
    isMeant(question) && (chosen !== null || answer.ts - question.askedAt <= LONGEST_WAIT_MS)
  // If the question was answered meanwhile, its action may have been done, although the user wrote before they saw that.
  const isUnanswered = meant === rowToApprove(rows.slice(0, -1), answer.ts)
  const approved: HeldCall[] = []
  const expired: HeldCall[] = []
  for (const question of asked) {
    for (const { call, destination } of question.calls) {
      const decided = isApproved(question) && stillGoesTo(destination, call) ? approved : expired
      decided.push(call)
    }
  }
  return {
    approved,
    // The user may have written while the first question was on its way, so the assistant has asked again.
    expired: expired.filter((call) => !approved.some((done) => isSameAction(done, call))),
    declined: [],
    areGone: meant?.asksGoAhead === true && isUnanswered && !asked.some(isMeant),
    rows: closeCards(rows, seen, asked, isApproved),
  }
}

/**
 * Has the cards of these calls say what came of them: they no longer wait, also if the user is asked again below. Those from before
 * the last start are found by their rows.
 */
function closeCards(
  rows: readonly BotMessage[],
  seen: readonly BotMessage[],
  asked: readonly Question[],
  isApproved = (_: Question) => false,
): readonly BotMessage[] {
  const lastWords = seen.findLast(({ role }) => role === 'user')?.ts ?? 0
  const closed = seen.flatMap((row) => {
    const question = asked.find(({ askedAt }) => askedAt === row.ts)
    if (!question && !(row.asksGoAhead && row.ts > lastWords)) return []
    const calls = question?.calls.map(({ call }) => call)
    return [{ ...row, content: closedCard(row.content, calls, question && isApproved(question)) }]
  })
  if (closed.length === 0) return rows
  void showClosed(closed)
  return rows.map((row) => closed.find(({ ts }) => ts === row.ts) ?? row)
}

async function showClosed(cards: readonly BotMessage[]): Promise<void> {
  const chat = await conversation()
  for (const row of cards) {
    const { ts, content } = row
    chat.change(row, { content })
    pushToAll('bot:edited', { ts, content })
  }
  chat.storeSoon()
}
