// Withdraws prepared actions that are no longer needed, because the assistant has done the same in the chat.

import { errMsg, inOneLine } from '../../../shared/text.ts'
import { trimmed } from '../../../shared/untrusted.ts'
import { dropOutbox } from '../../chat/outbox.ts'
import { valuesIn } from '../skills/field-values.ts'
import { parseSkillCall, routeOf } from '../skills/skill-calls.ts'
import { peopleIn } from '../trust/recipients.ts'
import type { ToolCall } from '../turn.ts'
import { fingerprint } from './fingerprint.ts'
import { closeProposals, pendingProposals } from './proposals.ts'

/** Closes the proposals that do the same as a call that was just carried out, and the queued messages that offer them. */
export function supersedeProposals(done: ToolCall): void {
  try {
    // A proposal that has begun may be this very call. Whoever carries it out also closes it.
    const needless = pendingProposals().filter((waiting) => !waiting.startedAt && isSameAction(done, waiting))
    const ids = needless.map(({ id }) => id)
    closeProposals(ids, 'superseded')
    const open = pendingProposals()
    // A message can offer two actions. The heartbeat rewrites it when one of them is left.
    dropOutbox(({ source, key }) => source === 'approval' && !open.some(({ id }) => key.includes(id)))
  } catch (error) {
    console.error(`[approvals] a needless offer may still be made: ${errMsg(error)}`)
  }
}

const SHORTEST_MATTER = 4
const MATTER = ['text', 'title', 'summary', 'subject', 'todo', 'name']

/**
 * Whether both calls do the same thing, even if worded differently, such as two reminders of one thing at different
 * times.
 */
export function isSameAction(one: ToolCall, other: ToolCall): boolean {
  if (whatRuns(one) !== whatRuns(other)) return false
  if (fingerprint(one) === fingerprint(other)) return true
  // Two mails with the same subject to different people are different actions, and so are messages to different channels.
  if (peopleOf(one) !== peopleOf(other)) return false
  const [shorter, longer] = [one, other].map(matterOf).sort((a, b) => a.length - b.length) as [string, string]
  return shorter.length >= SHORTEST_MATTER && longer.includes(shorter)
}

const peopleOf = ({ args }: ToolCall) => peopleIn(args).join().toLowerCase()

function whatRuns(call: ToolCall): string {
  const skill = parseSkillCall(call)
  return (skill ? routeOf(skill).join(' ') : call.name).toLowerCase()
}

/** What a call is about: the first of these fields that isn't empty. */
function matterOf({ args }: ToolCall): string {
  const filled = valuesIn(args).filter(([, value]) => trimmed(value))
  const [matter] = MATTER.flatMap((name) => filled.filter(([path]) => path.split('.').at(-1) === name))
  return inOneLine(trimmed(matter?.[1])).toLowerCase()
}
