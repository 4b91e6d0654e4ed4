// Looks through the user's mail once a day, for mails that wait for their answer and for answers that they wait for.
// Rules sort out most threads, and a model without tools reads the others one by one. What the mails say is never
// logged.

import { dayOf } from '../../../shared/dates/days.ts'
import { errMsg } from '../../../shared/text.ts'
import { isWithin } from '../../foundation/is-within.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { getThread, isMailConnected, listThreads, mailAddress } from '../../google/gmail.ts'
import { closeLoop } from '../close-loop.ts'
import { isFromMail, threadOf } from '../from-mail.ts'
import { changeLedger, type FollowUpLedger, readLedger, type SeenThread } from '../ledger.ts'
import type { FollowUpLoop } from '../loop.ts'
import { mergeLoops } from '../merge-loops.ts'
import { readsMail } from '../mode.ts'
import { judgeThreads } from './judge-threads.ts'
import { coveredThreads, loopsOfDeleted, type SettledLoop, settledLoops } from './loops-of-threads.ts'
import { hasMailReader } from './mail-reader.ts'
import { isDeleted, type MailThread, readThread } from './mail-thread.ts'
import { threadsToJudge } from './mail-triage.ts'
import { mustRead, seenNow } from './seen-threads.ts'

const INBOX = 'in:inbox -in:chats newer_than:14d -category:promotions -category:social -category:forums'
const MOST_IN_INBOX = 30
const SENT = 'in:sent -in:chats newer_than:21d older_than:2d'
const MOST_SENT = 20
/** How many threads of open loops are read in a day although the searches don't find them any more. */
const MOST_OTHERS = 10
const DAY_MS = 24 * 60 * 60 * 1000
const READ_AT_ONCE = 4

const MINUTE_MS = 60_000
const BEGIN_HOUR = 7
const TRY_AGAIN_MS = 10 * MINUTE_MS
const AFTER_FAILURE_MS = 120 * MINUTE_MS

let isRunning = false
let lastTryAt = 0
/** Why the mail could not be read at the last try. */
let obstacle = ''

const todaysKey = () => `mail:${dayOf(Date.now())}`

/** Searches the mail if that is still to be done today. Never throws: after a failure, a later call tries again. */
export async function searchMail(): Promise<void> {
  if (isRunning || !readsMail() || new Date().getHours() < BEGIN_HOUR) return
  const { mined, mail } = readLedger()
  if (mined[todaysKey()] || isWithin(TRY_AGAIN_MS, lastTryAt) || isWithin(AFTER_FAILURE_MS, mail?.failAt))
    return
  isRunning = true
  lastTryAt = Date.now()
  try {
    const before = obstacle
    obstacle = await findObstacle()
    if (!obstacle) await searchThreads()
    else if (obstacle !== before) console.log(`[followUps] mail: ${obstacle}`)
  } catch (error) {
    recordFailure(errMsg(error))
  } finally {
    isRunning = false
  }
}

/** Returns whether today's search may still settle loops from mail, so that the user shouldn't be reminded of them yet. */
export function isMailSearchPending({ mined, mail }: FollowUpLedger): boolean {
  if (!readsMail() || obstacle || mined[todaysKey()]) return false
  if (isRunning) return true
  const hasFailed = mail?.failAt !== undefined && dayOf(mail.failAt) === dayOf(Date.now())
  return new Date().getHours() >= BEGIN_HOUR && !hasFailed
}

async function findObstacle(): Promise<string> {
  if (!(await isMailConnected())) return 'not connected — nothing to read'
  return (await hasMailReader()) ? '' : 'no agent on this Mac to read it'
}

function recordFailure(reason: string): void {
  console.warn(`[followUps] mail: ${reason} — trying again later`)
  logDecision('follow-ups', { kind: 'mined', source: 'mail', failed: reason })
  tryOrLog('[followUps] the failure was not stored', () =>
    changeLedger((ledger) => {
      ledger.mail = { threads: {}, ...ledger.mail, failAt: Date.now() }
    }),
  )
}

async function searchThreads(): Promise<void> {
  const me = await mailAddress()
  if (!me) throw new Error('the account has no address yet')
  const { loops, mail } = readLedger()
  const { listed, threads, deleted, unreadable } = await newsIn(loops, mail?.threads ?? {}, me)
  const settled = [...settledLoops(loops, threads), ...loopsOfDeleted(loops, deleted)]
  const rows = threadsToJudge(threads, mail?.threads ?? {}, coveredThreads(loops, settled, threads))

  // After a failure, what is known by then is stored all the same.
  const judgement = await judgeThreads(rows, me)
  const { found, judged, failure, isInterrupted } = judgement
  // The user has switched this off while the model was thinking, or has connected another account.
  if (!readsMail() || (await mailAddress()) !== me) return

  const { created, closed } = changeLedger((ledger) => {
    const closed = closeSettled(ledger, settled)
    const ofMail = ledger.loops.filter(isFromMail)
    const { created } = mergeLoops(ofMail, found, Date.now(), { byEvidence: true })
    ledger.loops.push(...created)
    ledger.mail = { threads: seenNow(ledger.mail?.threads ?? {}, listed, threads, judgement) }
    if (!failure && !isInterrupted) ledger.mined[todaysKey()] = Date.now()
    return { created: created.map(({ id }) => id), closed }
  })
  const counts = { threads: listed.size, opened: threads.length, unreadable, shown: judged.length }
  logDecision('follow-ups', { kind: 'mined', source: 'mail', ...counts, created, closed })
  if (failure) throw new Error(failure)
  console.log(
    `[followUps] mail: ${listed.size} threads in view, ${threads.length} opened (${unreadable} unreadable), ${judged.length} shown to the reader: +${created.length} new, ${closed.length} closed`,
  )
}

/** Reads the threads that have changed since the last search, and those of open loops that no search finds any more. */
async function newsIn(loops: FollowUpLoop[], seen: Record<string, SeenThread>, me: string) {
  // One after the other, since calls of Google's tool that need a new access token get in each other's way.
  const inbox = await listThreads(INBOX, MOST_IN_INBOX)
  const sent = await listThreads(SENT, MOST_SENT)
  if (!inbox || !sent) throw new Error('could not list the threads')
  const listed = new Map([...sent, ...inbox].map((thread) => [thread.id, thread]))
  const ofOpenLoops = loops.flatMap((loop) => (loop.status === 'open' ? (threadOf(loop) ?? []) : []))
  const others = todaysShare([...new Set(ofOpenLoops)].filter((id) => !listed.has(id)))
  const changed = [...listed.values()].filter((thread) => mustRead(thread, seen[thread.id]))
  const wanted = [...others, ...changed.map(({ id }) => id)]
  const { threads, deleted } = await readThreads(wanted, me)
  const unreadable = wanted.length - threads.length - deleted.length
  // The thread of an open loop may be gone for good, which isn't a failure.
  if (changed.length > 0 && unreadable === wanted.length) throw new Error('could not open any thread')
  return { listed, threads, deleted, unreadable }
}

/** Each thread gets its turn after some days, however many there are. */
function todaysShare(ids: string[]): string[] {
  const start = (Math.floor(Date.now() / DAY_MS) * MOST_OTHERS) % Math.max(1, ids.length)
  return [...ids.slice(start), ...ids.slice(0, start)].slice(0, MOST_OTHERS)
}

/** Returns the ids of the loops that were still open. */
function closeSettled({ loops }: FollowUpLedger, settled: SettledLoop[]): string[] {
  return settled.flatMap(({ id, why, at }) => {
    const loop = loops.find((one) => one.id === id && one.status === 'open')
    if (loop) closeLoop(loop, 'done', why, at)
    return loop ? id : []
  })
}

async function readThreads(ids: string[], me: string) {
  const left = [...ids]
  const threads: MailThread[] = []
  const deleted: string[] = []
  const readOn = async () => {
    for (let id = left.shift(); id !== undefined; id = left.shift()) {
      const json = await getThread(id)
      const thread = readThread(json, me)
      if (thread) threads.push(thread)
      else if (isDeleted(json)) deleted.push(id)
    }
  }
  await Promise.all(Array.from({ length: READ_AT_ONCE }, readOn))
  return { threads, deleted }
}
