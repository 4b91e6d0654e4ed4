// Lets the model leave a message to the user's coding agents, which can look things up on the web and work with files.

import { AGENT_ORDER, type AgentId, isAgentId } from '../../../shared/agent-profiles.ts'
import { flag, list, record, trimmed } from '../../../shared/untrusted.ts'
import { hasAnyAgent } from '../../agents/find-agents.ts'
import { type Args, did, didNot, objectWith, type Tool } from '../tool.ts'
import { isJustSaid } from '../trust/own-words.ts'
import type { HandOff, Turn } from '../turn.ts'

const MOST_SUBTASKS = 3

export const delegateToAgent: Tool = {
  name: 'delegate_to_agent',
  description: `Hand the current question to a more capable agent on the user's Mac: Claude Code, Antigravity (id "gemini"), Codex or Cursor. It gets the user's message as it is, and its result is posted in the chat.
- NEVER for saving or editing the user's own meetings, notes or knowledge: that is update_meeting / save_to_knowledge, done by you.
- Call it at once, with that agent, whenever the user names one of their agents for the job ("用 Claude 吧", "claude 看一下 gmail", "ask Codex to…"), even when a skill covers it. A short line such as "你用claude 吧" hands over the request just before it.
- The agent begins NOW. What is to be done later, or again and again ("明天九点让 claude…", "have Codex check every Friday"), is schedule_task, with that agent.
- Call it INSTEAD OF APOLOGISING whenever the question needs live or current data (stock prices, market moves, news, web lookups), deep research, data analysis or code work beyond your tools.
- It ends your turn, and no other call of the same reply runs. What the message also wants from you, such as a mail or a to-do, comes first.
- Not for anything that a connected skill covers (Drive, Calendar, Notion, Slack, Docs, Sheets): use call_skill.
- DEFAULT: one agent, NO subtasks. Split only when it is clearly necessary: 2-3 pieces that are fully independent and each substantial enough to be its own job. Never split one coherent task; when in doubt, do not split.`,
  parameters: objectWith(['reason'], {
    reason: { type: 'string', description: 'Why an agent is needed, in a few words' },
    agent: {
      type: 'string',
      enum: AGENT_ORDER,
      description: 'Only if the user names one, or one clearly fits',
    },
    refers_back: {
      type: 'boolean',
      description:
        'true if the message needs earlier ones to be understood ("do it", "look it up"), or is about their files or pictures: the agent then gets these too',
    },
    subtasks: {
      type: 'array',
      description: 'Usually left out',
      items: objectWith(['task'], {
        task: { type: 'string', description: "That part of the user's message, word for word" },
        agent: { type: 'string', enum: AGENT_ORDER },
      }),
    },
  }),
  status: { en: '', zh: '' },
  isOffered: hasAnyAgent,
  writes: false,
  mayEndTurn: true,
  async run(args, turn) {
    if (turn.occasion !== 'message') return didNot(NOT_IN_TASK)
    // An agent gets the whole message, and so does the assistant if the agent fails: either would do the same things again.
    if (turn.held.size > 0) return didNot(WAITS)
    if (turn.attempts.size > 0) return didNot(HAS_ACTED)
    const { mayHandOff } = turn
    const handOff = {
      agent: agentIn(args),
      subtasks: subtasksIn(args, turn),
      refersBack: flag(args.refers_back),
    }
    if (typeof mayHandOff === 'function' ? await mayHandOff(handOff) : mayHandOff) {
      turn.handOff = handOff
      return did('An agent has taken over.')
    }
    turn.lacksAgent = true
    return didNot(NOBODY)
  },
}

const NOT_IN_TASK =
  "Delegation is not available in this turn — answer directly yourself, in the language of the user's latest message."
const NOBODY =
  "This turn is yours — no teammate takes it (the user already knows why, where it matters). Answer the request yourself as far as the message allows, as the user's assistant: do not mention teammates, hand-offs, calls, CLIs, or anything that could not run — just the answer, in the language of the user's latest message."
const HAS_ACTED =
  'NOT handed over: you have already done something in this turn, and an agent would get the whole message again. Do yourself what else you can. Then tell the user what is done and what is still open, and end your reply with the line ">>> <what is still open, as a short request that can be understood by itself>": one tap on it has an agent begin.'
const WAITS =
  'NOT handed over: something in this turn waits for the user, and an agent would get the whole message again. Ask for their go-ahead first, and say in one short clause that the rest comes after it.'

function agentIn({ agent }: Args): AgentId | null {
  return isAgentId(agent) ? agent : null
}

/**
 * Agents get nothing but the user's own words. What the model adds to them may come from a mail or from minutes, even if it has read
 * them long ago: then one agent gets the whole message.
 */
function subtasksIn({ subtasks }: Args, turn: Turn): HandOff['subtasks'] {
  const pieces = list(subtasks)
    .map(record)
    .map((piece) => ({ task: trimmed(piece.task), agent: agentIn(piece) }))
    .filter(({ task }) => task)
  const whole = pieces.map(({ task }) => task).join('\n')
  // "Do not delete it" has a word more than "delete it".
  const areTyped = isJustSaid(whole, turn) && isJustSaid(turn.said.at(-1) ?? '', { said: [whole] })
  return areTyped && pieces.length > 1 ? pieces.slice(0, MOST_SUBTASKS) : []
}
