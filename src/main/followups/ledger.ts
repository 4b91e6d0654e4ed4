// Stores the open loops, the loops that were closed in the last months, and which texts were already searched for
// loops.

import { isDay } from '../../shared/dates/days.ts'
import { isRecord, list, number, onlyText, record, rowsIn, text } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import { closedAt } from './close-loop.ts'
import type { FollowUpLoop, LoopKind } from './loop.ts'

const DAY_MS = 24 * 60 * 60 * 1000
const CLOSED_LIVE_MS = 90 * DAY_MS
const DROPS_LIVE_MS = 60 * DAY_MS
const MOST_LOOPS = 400
const MOST_MINED = 500

export interface FollowUpLedger {
  v: 1
  loops: FollowUpLoop[]
  /** When each text was searched for loops, by the id of the meeting, "day:<date>" or "mail:<date>". */
  mined: Record<string, number>
  /** Each time the user asked not to be reminded of a loop again. */
  drops: { at: number; kind: LoopKind; origin: FollowUpLoop['origin'] }[]
  /** What is known of the mails that were looked through. */
  mail?: { threads: Record<string, SeenThread>; failAt?: number }
  /** No longer used, but kept in the file. */
  posts: { day: string; n: number; lastAt: number }
  /** The day on which the user last got a note about open loops. */
  noteDay?: string
  /** The day on which the user would last have got one, if Ombrel weren't in shadow mode. */
  shadowNoteDay?: string
  /** When a message of the assistant last mentioned an open loop. */
  lastMentionAt?: number
}

/** A thread of mails as it was when it was last read. Its words aren't stored. */
export interface SeenThread {
  /** The number that Gmail changes with everything that happens to the thread. */
  h: string
  /** When its last mail was sent. */
  lastAt: number
  /** Whether the user has written the last mail. */
  fromMe: boolean
  inbox: boolean
  /** Whether its last mail is from or for a program. */
  auto?: true
  /** Which question a model has answered about the thread in this state. */
  judged?: 'reply' | 'waiting'
  /** How often a model was asked about the thread in this state and gave no usable answer. */
  tries?: number
  /** When it was last found. */
  at: number
}

const file = stateFile<FollowUpLedger>(() => dataPath('bot', 'follow-ups.json'), asLedger)

function asLedger(stored: Record<string, unknown>): FollowUpLedger {
  const posts = record(stored.posts)
  return {
    ...stored,
    v: 1,
    loops: list(stored.loops).flatMap(asLoop),
    mined: record(stored.mined) as FollowUpLedger['mined'],
    drops: list(stored.drops).filter(isRecord) as unknown as FollowUpLedger['drops'],
    ...(isRecord(stored.mail) && { mail: asMail(stored.mail) }),
    posts: { day: onlyText(posts.day) ?? '', n: number(posts.n), lastAt: number(posts.lastAt) },
  }
}

function asMail({ threads, failAt }: Record<string, unknown>): FollowUpLedger['mail'] {
  return {
    threads: rowsIn(
      threads,
      ({ h, lastAt, fromMe, inbox, auto, judged, tries, at }): SeenThread => ({
        h: text(h),
        lastAt: number(lastAt),
        fromMe: fromMe === true,
        inbox: inbox === true,
        ...(auto === true && { auto }),
        ...((judged === 'reply' || judged === 'waiting') && { judged }),
        ...(number(tries) > 0 && { tries: number(tries) }),
        at: number(at),
      }),
    ),
    ...(number(failAt) > 0 && { failAt: number(failAt) }),
  }
}

/**
 * Removes invalid values from a stored loop. One of them, perhaps edited by hand, could otherwise break all the loops.
 */
function asLoop(stored: unknown): FollowUpLoop[] {
  const { id, what, who, due, dueTime, evidence, raises, hearsay } = record(stored)
  const isLoop =
    typeof id === 'string' && typeof what === 'string' && Array.isArray(evidence) && Array.isArray(raises)
  if (!isLoop) return []

  const loop = { ...(stored as FollowUpLoop) }
  loop.evidence = evidence.filter((row) => typeof record(row).key === 'string')
  loop.raises = raises.filter((row) => typeof record(row).slot === 'string')
  if (!Array.isArray(who)) delete loop.who
  if (typeof record(hearsay).what !== 'string') delete loop.hearsay
  if (typeof dueTime !== 'string') delete loop.dueTime
  if (typeof due === 'string' && isDay(due)) return [loop]
  for (const field of ['due', 'dueTime', 'dueSource'] as const) delete loop[field]
  return [loop]
}

export function readLedger(): FollowUpLedger {
  return file.read()
}

/** Stores what `edit` changes. When that fails, throws an error whose message the user may read. */
export function changeLedger<Result>(edit: (ledger: FollowUpLedger) => Result): Result {
  const ledger = file.read()
  const before = JSON.stringify(ledger)
  const result = edit(ledger)
  trim(ledger, Date.now())
  if (JSON.stringify(ledger) !== before) file.write(ledger)
  return result
}

function trim(ledger: FollowUpLedger, now: number): void {
  const kept = ledger.loops.filter((loop) => loop.status === 'open' || now - closedAt(loop) < CLOSED_LIVE_MS)
  const closed = kept.filter(({ status }) => status !== 'open').sort((a, b) => closedAt(a) - closedAt(b))
  const surplus = new Set(closed.slice(0, Math.max(0, kept.length - MOST_LOOPS)))
  ledger.loops = kept.filter((loop) => !surplus.has(loop))

  ledger.drops = ledger.drops.filter(({ at }) => now - at < DROPS_LIVE_MS)
  const mined = Object.entries(ledger.mined)
  if (mined.length > MOST_MINED)
    ledger.mined = Object.fromEntries(mined.sort(([, a], [, b]) => b - a).slice(0, MOST_MINED))
}
