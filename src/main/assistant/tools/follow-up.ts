// The tool with which the assistant lists, adds and closes follow-ups, which are called "loops" in the code.

import { shortDate } from '../../../shared/dates/day-labels.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { inOneLine } from '../../../shared/text.ts'
import { flag, list, trimmed } from '../../../shared/untrusted.ts'
import { theOneCalled } from '../../../shared/words/the-one-called.ts'
import { REFUSED, reopenLoop } from '../../followups/close-loop.ts'
import { readFoundLoops } from '../../followups/finding/read-reply.ts'
import { mayLoopsQuoteMail } from '../../followups/from-mail.ts'
import { changeLedger, readLedger } from '../../followups/ledger.ts'
import { type FollowUpLoop, KINDS, type LoopCandidate, SHORTEST_WHAT } from '../../followups/loop.ts'
import { answerFollowUps, type LoopAnswer } from '../../followups/loop-answers.ts'
import { mergeLoops } from '../../followups/merge-loops.ts'
import { followUpMode } from '../../followups/mode.ts'
import { digestLines, mayDigestQuoteMail } from '../../followups/open-loops-digest.ts'
import { planContext } from '../../followups/raising/plan-context.ts'
import { isSameMatterAs, saysJust } from '../../followups/same-matter.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { type Args, did, didNot, type Effect, objectWith, type Tool, type ToolResult } from '../tool.ts'
import { markMail, marksOfText, quotesOthers } from '../trust/others-words.ts'
import { isMentioned, isTyped } from '../trust/own-words.ts'
import type { Turn } from '../turn.ts'
import { remindersLike } from './close-matter.ts'

const MOST_LISTED = 20

const ANSWERED: Record<LoopAnswer, string> = {
  done: 'Marked done',
  later: 'Will come back tomorrow morning',
  drop: 'Will not be raised again',
}

const ON_CARD: Record<string, Texts> = {
  add: { en: 'Keep track of this', zh: '跟进这件事' },
  done: { en: 'Mark a follow-up as done', zh: '把跟进事项标为完成' },
  later: { en: 'Come back to a follow-up later', zh: '晚点再提这件事' },
  drop: { en: 'Stop reminding me of a follow-up', zh: '不再提醒这件事' },
}
const EFFECTS: Record<string, Effect> = { done: 'closes', later: 'closes', drop: 'rewrites' }

/** What a call is about, in words. */
function mattersOf(args: Args): string[] {
  const ids = actionOf(args) === 'add' ? [] : idsIn(args)
  const loops = readLedger().loops.filter(({ id }) => ids.includes(id))
  return loops.length > 0 ? loops.map(({ what }) => what) : [trimmed(args.what)]
}

const actionOf = ({ action }: Args) => trimmed(action).toLowerCase() || 'list'

export const followUp: Tool = {
  name: 'follow_up',
  description:
    'Your list of open follow-ups: matters without a set clock time that the user will have to come back to — a promise made, an answer awaited from someone, a deadline day, something to have ready before a meeting, a decision not yet made. You raise each by yourself when it is due or has gone quiet, and stop once it is answered. "add" when the user asks you to keep an eye on something, or mentions such a matter in passing and it would cost them if it slipped: then tell them in one short clause that you are keeping track of it. "done" when it is handled; "later" for \'not now\' / \'明天再说\'; "drop" for \'stop reminding me of this\' / \'别再提了\'; "list" to see them. Not for a reminder at a clock time (schedule_task) and not for a note on the Home pad (add_todo): never two of these for the same thing.',
  parameters: objectWith(['action'], {
    action: { type: 'string', enum: ['list', 'add', 'done', 'later', 'drop'] },
    id: { type: 'string', description: 'done, later, drop: the id from the open follow-ups list' },
    what: {
      type: 'string',
      description:
        "add: the matter in one line, at most 90 characters, in the user's language, specific enough to act on later with nothing else at hand. done, later, drop: the matter in a few words, when you have no id",
    },
    kind: {
      type: 'string',
      enum: KINDS,
      description:
        'add: mine = the user will do it; waiting = someone owes the user; deadline = a date not to miss; prep = to have ready before a meeting; decision = a choice to make',
    },
    who: {
      type: 'array',
      items: { type: 'string' },
      description: 'add: the other people it hangs on (for waiting: who owes it)',
    },
    due: {
      type: 'string',
      description: 'add: "YYYY-MM-DD" when a day was named or clearly implied; leave it out otherwise',
    },
    again: {
      type: 'boolean',
      description:
        'add: true only when you have told the user that they once asked not to be reminded of this, and they want it all the same',
    },
  }),
  status: { en: 'Updating your follow-ups…', zh: '正在更新跟进事项…' },
  writes: (args) => actionOf(args) !== 'list',
  onCard({ args }) {
    const { who, due } = args
    return {
      title: [ON_CARD[actionOf(args)] ?? ON_CARD.add!, mattersOf(args).join('\n')],
      fields: { who, due },
    }
  },
  reaches: 'nobody',
  // Ombrel raises it later as what the user has said, and a mail or an invitation may have suggested it.
  adds({ what, who, ...args }, turn) {
    const matter = trimmed(what)
    const isSame = saysJust(inOneLine(matter))
    const isNew =
      actionOf(args) === 'add' && !flag(args.again) && !openLoops().some((loop) => isSame(loop.what))
    return isNew && isTyped([matter, ...list(who)].join(' '), turn)
  },
  changes: mattersOf,
  effect: (args) => EFFECTS[actionOf(args)] ?? 'adds',
  markCard: (_, turn) => void (mayDigestQuoteMail() && markMail(turn)),
  isOffered: () => followUpMode() === 'live',
  run(args, turn) {
    const action = actionOf(args)
    if (action === 'list') return listLoops(turn)
    if (action === 'add') return addLoop(args, turn)
    if (Object.hasOwn(ANSWERED, action)) return answerLoops(action as LoopAnswer, args)
    return didNot('Unknown action. Use list, add, done, later or drop.')
  },
}

function listLoops(turn: Turn): ToolResult {
  const ledger = readLedger()
  const lines = digestLines(ledger.loops, planContext(ledger), MOST_LISTED)
  if (lines.length === 0) return did('No open follow-ups.')
  if (mayDigestQuoteMail()) markMail(turn)
  return did(['Open follow-ups (ids are for this tool only — never show them):', ...lines].join('\n'))
}

function addLoop({ what, kind, who, due, again }: Args, turn: Turn): ToolResult {
  const matter = inOneLine(trimmed(what))
  if (matter.length < SHORTEST_WHAT) return didNot('Say what to keep track of (what).')
  const now = Date.now()
  const today = dayOf(now)
  const told = { what: matter, kind, who, due, origin: 'explicit', confidence: 1 }
  const [loop] = readFoundLoops({ loops: [told] }, { max: 1, today }).loops
  if (!loop) return didNot('That could not be tracked — "what" should be one short line.')

  const evidence = {
    key: `chat:${today}`,
    label: `what you told Ombrel on ${shortDate(now)}`,
    at: now,
    ...(marksOfText([matter, ...list(who)].join(' '), turn).quotesMail && { quotesMail: true as const }),
  }
  // If the user hasn't spoken of the matter, another date for it may come from a mail, or from anything else that was read.
  const isHearsay = quotesOthers(turn) && (turn.othersWords || !isMentioned(matter, turn))
  return changeLedger(({ loops }) => {
    // What the user has refused isn't tracked again, unless they insist.
    const refused = loops.findLast((other) => other.closedWhy === REFUSED && saysJust(loop.what)(other.what))
    if (refused && flag(again)) reopenLoop(refused)
    return merged(loops, { ...loop, evidence, isHearsay }, turn)
  })
}

function merged(loops: FollowUpLoop[], candidate: LoopCandidate, turn: Turn): ToolResult {
  // The user has asked for this one, so it doesn't become a part of another that only begins alike.
  const { created, updated } = mergeLoops(loops, [candidate], candidate.evidence.at, { isSameAs: saysJust })
  const [loop] = [...created, ...updated]
  if (!loop) {
    return didNot(
      'The user asked not to be reminded of this earlier, so it was not added. Tell them, and add it with "again" only if they insist.',
    )
  }
  logDecision('follow-ups', { kind: 'added', id: loop.id, what: loop.what, isNew: created.length > 0 })
  if (created.length === 0) return did(`Already being tracked [${loop.id}] — updated.`)
  const due = loop.due ? ` — due ${loop.due}` : ''
  return did(
    `Tracking it [${loop.id}]${due}. It will come up when it is due or goes quiet; no need to schedule anything.${alikeIn(loops, loop, turn)}`,
  )
}

/** Only the model can tell whether a follow-up in other words is the same one. */
function alikeIn(loops: FollowUpLoop[], added: FollowUpLoop, turn: Turn): string {
  const isAlike = isSameMatterAs(added.what)
  const alike = loops.filter(
    (loop) => loop !== added && (loop.status === 'open' || loop.closedWhy === REFUSED) && isAlike(loop.what),
  )
  if (alike.length === 0) return ''
  if (mayLoopsQuoteMail(alike)) markMail(turn)
  const named = alike.map(({ id, what, status }) => `[${id}] "${what}" (${status})`).join(', ')
  return ` Others like it: ${named}. If one of them is the very same matter, tell the user in one clause (a dropped one is what they didn't want to be reminded of), and drop nothing unless they say so.`
}

function answerLoops(answer: LoopAnswer, args: Args): ToolResult {
  const ids = idsIn(args)
  if (ids.length === 0) return didNot('Which one? Pass its id from the open follow-ups list.')
  const whats = answerFollowUps(answer, ids)
  if (whats.length === 0) return didNot('No open follow-up with that id.')
  const reminders = answer === 'later' ? '' : remindersLike(whats)
  return did(`${ANSWERED[answer]}: ${whats.join('; ')}${reminders && `.${reminders}`}`)
}

/**
 * The ids in a call, without the brackets that they have in the list. Without an id, the follow-up is found by its words.
 */
function idsIn({ id, ids, what }: Args): string[] {
  const given = [...list(ids), id].map((one) => trimmed(one).replace(/^\[|\]$/g, '')).filter(Boolean)
  if (given.length > 0) return given
  const words = trimmed(what)
  const loop = theOneCalled(words, openLoops(), {
    nameOf: (open) => open.what,
    isAlike: isSameMatterAs(words),
  })
  return loop ? [loop.id] : []
}

const openLoops = () => readLedger().loops.filter(({ status }) => status === 'open')
