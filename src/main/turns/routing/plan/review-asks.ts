// Messages that ask one agent to judge what another one does or has done.

import type { AgentId } from '../../../../shared/agent-profiles.ts'
import { parseMentions, taskIn } from '../words/agent-mentions.ts'
import {
  asksForReview,
  isBareQuestion,
  isBareReview,
  REVIEW_NEXT,
  speaksOfEarlier,
} from '../words/ask-words.ts'
import { type Ask, asksIn, leadIn } from '../words/asked-agents.ts'

/** This much after a name tells whether the agent is to judge. */
const NEXT_CHARS = 16

const judgesNext = (text: string, { end }: Ask) => REVIEW_NEXT.test(text.slice(end, end + NEXT_CHARS))

/** "Let Claude write it, then let Codex review it." */
export function reviewAsk(text: string): { writer: AgentId; reviewer: AgentId; task: string } | null {
  if (speaksOfEarlier(text) && asksForReview(text)) return null
  const asks = asksIn(text)
  const reviews = asks.filter((ask) => ask.isAlone && judgesNext(text, ask))
  const reviewer = reviews[0]?.id
  const writer = asks.find(({ id }) => !reviews.some((review) => review.id === id))?.id
  if (!reviewer || !writer) return null
  let task = text
  for (const { id, index, end } of reviews.toReversed()) {
    if (id !== reviewer) continue
    const [clause] = /^[^,，。;；]*/.exec(text.slice(end))!
    task = task.slice(0, leadIn(text, index)) + task.slice(end + clause.length)
  }
  return { writer, reviewer, task: withoutName(task) || parseMentions(text).stripped }
}

/** "Let @claude write the tests" tells Claude to write the tests. */
function withoutName(text: string): string {
  const [first] = asksIn(text)
  if (first && leadIn(text, first.index) === 0)
    return text
      .slice(first.end)
      .replace(/^\s*(?:来|去|帮我|帮忙|please\b|to\b)?\s*/i, '')
      .trim()
  return taskIn(text).trim()
}

export interface RecentRun {
  hasRecentRun: boolean
  /** The user has asked for something else since, so that "that" means the answer to it. */
  isPassed?: boolean
}

/** "Codex, is Claude's answer right?" */
export function secondOpinionAsk(text: string, { hasRecentRun, isPassed }: RecentRun): AgentId | null {
  const isAboutRun = hasRecentRun && (isBareReview(text) || (!isPassed && isBareQuestion(text)))
  if (!isAboutRun && !(asksForReview(text) && speaksOfEarlier(text))) return null
  const asked = new Set(asksIn(text).map(({ id }) => id))
  return asked.size === 1 ? [...asked][0]! : null
}
