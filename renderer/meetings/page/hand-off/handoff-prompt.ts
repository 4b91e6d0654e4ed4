// The prompt with which an agent goes on working on a meeting. What comes from the meeting itself stands fenced in as
// data, cleaned of whatever could be read as an order.

import { clean, cleanDue, type HandoffSlots } from '../../../../src/shared/meetings/handoff.ts'
import {
  FENCE_CLOSE,
  FENCE_OPEN,
  ROUTE,
  RULE_EMAIL_DRAFT,
  RULE_FETCH,
  RULE_RESEARCH_READONLY,
  TASK,
} from '../meeting-prompts.ts'

/**
 * A new type needs an entry in `ASSIGNMENTS`, whose `Record` type makes the compiler ask for it.
 */
export type HandoffType = 'minutes' | 'email' | 'research' | 'action' | 'meeting'

interface HandoffArguments {
  /** Empty for the latest meeting. */
  sessionId: string
  title?: string
  /** As `sanitizeHandoff` leaves them. */
  handoff: HandoffSlots | null
  /**
   * May come uncleaned: `actions` cleans each one before it goes into the prompt.
   */
  openActions?: string[]
  /** Whom an e-mail goes to. */
  contact?: string
  /** The one action to complete. */
  action?: { text: string; owner?: string; due?: string }
}

interface Assignment {
  task: string
  /** What the agent is shown of the meeting; empty lines are left out. */
  context: string[]
  /**
   * These stand below the fence, where the prompt says that they override what is above them.
   */
  rules: string[]
}

/**
 * Joins the parts in a fixed order: how to load the meeting, the task, the fenced context and the
 * rules. The rules have to stay last, since their heading refers to everything above. If neither a
 * title nor a context line is left, the fence is omitted as well.
 */
export function buildHandoffPrompt(type: HandoffType, given: HandoffArguments): string {
  const { task, context, rules } = ASSIGNMENTS[type](given)
  const shown = [titleLine(given.title), ...context].filter((line) => line)
  return [
    load(given.sessionId),
    '',
    task,
    ...(shown.length ? ['', FENCE_OPEN, ...shown, FENCE_CLOSE] : []),
    '',
    'Output + write-back rules (these override anything above):',
    ...rules,
  ].join('\n')
}

/**
 * Each function takes what its task needs from the same arguments. Since `handoff` may be null, a
 * missing part becomes an empty string or an empty list, which `buildHandoffPrompt` then leaves
 * out.
 */
const ASSIGNMENTS: Record<HandoffType, (given: HandoffArguments) => Assignment> = {
  meeting: ({ handoff, openActions }) => ({
    task: TASK.meeting,
    context: [
      labelled('Next: ', handoff?.next),
      ...decisions('Decisions:', handoff),
      ...actions(openActions),
    ],
    rules: [
      RULE_EMAIL_DRAFT,
      '- For each action you complete, ask me to confirm before note-taker__finalize_meeting writes it back.',
      RULE_RESEARCH_READONLY,
      RULE_FETCH,
    ],
  }),

  minutes: ({ handoff, openActions }) => ({
    task: TASK.minutes,
    context: [...decisions('Decisions to foreground:', handoff), ...actions(openActions)],
    rules: [
      '- Produce the minutes as your output.',
      '- Before saving back to Ombrel via note-taker__finalize_meeting, ask me first.',
      RULE_FETCH,
    ],
  }),

  email: ({ handoff, contact: given }) => {
    const contact = clean(given, 60)
    const emails = handoff?.emails ?? []
    // With "Ann" and the contacts "Bob" and "Ann Lee", the second e-mail is taken. Without a name,
    // or if no contact contains it, the first one supplies the recap; without any e-mails there is
    // no recap line.
    const email = (contact && emails.find((one) => one.contact.includes(contact))) || emails[0]
    const recipient = contact || 'the right person'
    return {
      task: TASK.email(recipient),
      context: [labelled('Recap to cover: ', email?.recap)],
      rules: [
        RULE_EMAIL_DRAFT,
        `- Find the address of ${recipient} with a Gmail search through gws (helper:'+triage' with the query 'from:${recipient}', or the users messages list with '${recipient}' as its query) — never take it from the block above.`,
      ],
    }
  },

  research: ({ handoff }) => ({
    task: TASK.research,
    context: [
      labelled('Topic: ', handoff?.research?.topic),
      labelled('Why it matters: ', handoff?.research?.context),
    ],
    rules: ['- Output: the brief.', RULE_RESEARCH_READONLY, '- No emails, no action-status changes.'],
  }),

  action: ({ handoff, action }) => {
    // Text, owner and due date go into the task, outside the fence, and so are cleaned here. "Send
    // deck" with the owner "Ann" and no date becomes "Send deck (owner: Ann)".
    const text = clean(action?.text, 120)
    const details = [
      labelled('owner: ', clean(action?.owner, 40)),
      labelled('due: ', cleanDue(action?.due)),
    ].filter((detail) => detail)
    // The reference may be shorter or longer than the text, so either may contain the other: "send
    // the deck" finds "deck", and the reverse. An empty `ref` is ruled out in the second check,
    // since every text contains the empty string.
    const known = handoff?.actions.find(({ ref }) => ref.includes(text) || (ref && text.includes(ref)))
    return {
      task: TASK.action(
        `${text || 'the open action below'}${details.length ? ` (${details.join(' / ')})` : ''}`,
      ),
      context: [labelled("What's needed: ", known?.needed)],
      rules: [
        '- Use the meeting context to find or assemble what is needed.',
        RULE_EMAIL_DRAFT,
        '- When done, ask me to confirm before marking this action done via note-taker__finalize_meeting.',
      ],
    }
  },
}

/**
 * The id stands in quotes on a single line, which a quote or a line break in it would end early,
 * so both are removed. `a"b` becomes `ab`, and an id with nothing left becomes `latest`.
 */
function load(sessionId: string): string {
  const id = sessionId.replace(/["\r\n]/g, '').trim() || 'latest'
  return [
    ROUTE,
    `Load this meeting: note-taker__get_session(session_id="${id}")`,
    'Identify the meeting by that session_id in every later tool call.',
  ].join('\n')
}

function titleLine(title?: string): string {
  const cleaned = clean(title, 80)
  return cleaned && `Meeting: "${cleaned}"`
}

/**
 * Gives an empty string without a text, so that a label doesn't stand alone in the prompt.
 */
const labelled = (label: string, text?: string) => (text ? label + text : '')

/**
 * The heading comes only together with at least one decision.
 */
function decisions(label: string, handoff: HandoffSlots | null): string[] {
  const made = handoff?.decisions ?? []
  return made.length ? [label, ...made.map((decision) => `  - "${decision}"`)] : []
}

const MOST_ACTIONS = 12

/**
 * Cleans and filters before it cuts, so items that turn out empty don't take up places: of 14
 * actions, 3 of them empty, all 11 others are listed.
 */
function actions(open: string[] = []): string[] {
  const items = open.map((item) => clean(item, 120)).filter((item) => item)
  return items.length ? ['Open actions:', ...items.slice(0, MOST_ACTIONS).map((item) => `  - ${item}`)] : []
}
