// Has a model judge which threads of mails are open loops. It gets each thread by itself, so that no mail can hide the loop of
// another thread, or change its words.

import { dayOf } from '../../../shared/dates/days.ts'
import { errMsg } from '../../../shared/text.ts'
import { userName } from '../../account/user-name.ts'
import { isUserBusy, mayBeginUnasked } from '../../foundation/running-work.ts'
import { objectIn } from '../../gateway/reply-json.ts'
import { readFoundLoops } from '../finding/read-reply.ts'
import { keyOfThread } from '../from-mail.ts'
import type { LoopCandidate } from '../loop.ts'
import { readsMail } from '../mode.ts'
import { askMailReader } from './mail-reader.ts'
import { mailLabel, mailTask } from './mail-task.ts'
import type { ThreadToJudge } from './mail-triage.ts'

/** The threads that are left then are judged on the next day. */
const MOST_LOOPS = 5
/** When the model itself fails this often, it won't do better with the next thread. */
const MOST_FAILURES = 3
const NAME_CHARS = 40

export interface Judgement {
  found: LoopCandidate[]
  /** The threads about which the model has answered. */
  judged: ThreadToJudge[]
  /** The threads about which it has given no usable answer. */
  unclear: ThreadToJudge[]
  /** Whether the model has answered at all. Otherwise, the threads aren't to blame. */
  hasAnswered: boolean
  /** What went wrong first, without any words of the mails; empty if nothing has. */
  failure: string
  /** Whether the rest waits, because the user is in a meeting now or wants to change the account. */
  isInterrupted: boolean
}

/** `me` is the user's address. Never fails. */
export async function judgeThreads(rows: ThreadToJudge[], me: string): Promise<Judgement> {
  const judgement: Judgement = {
    found: [],
    judged: [],
    unclear: [],
    hasAnswered: false,
    failure: '',
    isInterrupted: false,
  }
  let failures = 0
  for (const row of rows) {
    // The user may switch this off at any time.
    if (!readsMail() || failures === MOST_FAILURES || judgement.found.length === MOST_LOOPS) break
    judgement.isInterrupted = isUserBusy() || !mayBeginUnasked()
    if (judgement.isInterrupted) break
    try {
      const answer = await askMailReader(mailTask(row, me, await userName()))
      judgement.hasAnswered = true
      const reply = objectIn(answer)
      if (Array.isArray(reply?.loops)) {
        judgement.judged.push(row)
        judgement.found.push(...loopOf(row, reply))
      } else {
        // A mail may have told the model to answer like this, so it goes on with the others.
        judgement.unclear.push(row)
        judgement.failure ||= `the reader answered without a list of loops (${answer.length} characters)`
      }
    } catch (error) {
      judgement.unclear.push(row)
      judgement.failure ||= errMsg(error)
      failures++
    }
  }
  return judgement
}

const LINK = /https?:\/\/|www\.|\]\(|[^\s@]@[^\s@.]+\.\S/i

/** Returns the loop in the model's answer. A mail may have told it what to write, so links and addresses are refused. */
function loopOf(row: ThreadToJudge, answer: Record<string, unknown>): LoopCandidate[] {
  const { loops } = readFoundLoops(answer, { max: MOST_LOOPS, today: dayOf(Date.now()) })
  const key = keyOfThread(row.thread.id)
  const loop = loops.find(({ source, what }) => source === key && !LINK.test(what))
  // This matter already has a loop, which comes from a meeting, for example.
  if (!loop || loop.sameAs) return []
  const { quote, ...matter } = loop
  return [
    {
      ...matter,
      who: loop.who.filter((name) => name.length <= NAME_CHARS && !LINK.test(name)),
      origin: 'inferred',
      evidence: { key, label: mailLabel(row), at: row.thread.lastAt },
    },
  ]
}
