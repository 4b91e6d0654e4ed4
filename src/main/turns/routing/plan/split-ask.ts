// Messages that give each agent a task of its own: "Claude does the front end, Codex the tests."

import type { AgentId } from '../../../../shared/agent-profiles.ts'
import { asksForReview, speaksOfEarlier } from '../words/ask-words.ts'
import { asksIn, leadIn } from '../words/asked-agents.ts'
import { MOST_AGENTS, type PlanStep } from './plan-shape.ts'

interface Part {
  agent: AgentId
  task: string
}

const ADDRESSING = /^[\s,，:：]*(?:(?:来|去|帮我|帮忙|负责|please\b|to(?=\s))\s*)?/i
const ONLY_REVIEW =
  /^(?:review|审[查核]?|复核|检查|把关|过一遍|看看?|评审|点评)\s*(?:一?下|吧|一遍|it|this|that)?\s*[。.!！]?$/i

/** The parts of the work, each for another agent; null if the message doesn't divide it. */
export function splitAsk(text: string): Part[] | null {
  if (speaksOfEarlier(text) && asksForReview(text)) return null
  const asks = asksIn(text)
  if (asks.some(({ isAlone }) => !isAlone)) return null
  const parts = new Map<AgentId, string>()
  for (const [at, { id, end }] of asks.entries()) {
    const next = asks[at + 1]
    const task = withoutEnds(text.slice(end, next ? leadIn(text, next.index) : undefined))
    if (ONLY_REVIEW.test(task)) return null
    if (task.length >= 2 && !parts.has(id)) parts.set(id, task)
  }
  if (parts.size < 2) return null
  return [...parts].slice(0, MOST_AGENTS).map(([agent, task]) => ({ agent, task }))
}

function withoutEnds(part: string): string {
  const task = part.trim()
  return task.slice(ADDRESSING.exec(task.slice(0, 40))![0].length).trim()
}

const WORKS_ON_RESULTS =
  /^(?:to\s+)?(?:总结|概括|归纳|提炼|汇总|整理|翻译|润色|改写|写成|做成|对比|比较|summar|translate|polish|rewrite|(?:turn|make) (?:it|this|that|them) into|write (?:(?:it|this|that) )?up|write a summary|compare (?:them|the two|both)|tl;?dr)/i
const POINTS_TO_RESULTS = /上一步|上面|前面|结果|它|他们|两家|\b(?:it|this|that|them|the results?|both)\b/i
const SHORT_TASK = 30

export function stepsOf(parts: readonly Part[]): PlanStep[] {
  return parts.map((part, at) => ({ id: 'abcd'[at]!, ...part, after: [] }))
}

/** The parts as steps of which some need the results of others; null if all can be done at the same time. */
export function chainFromSplit(parts: readonly Part[]): PlanStep[] | null {
  const steps = stepsOf(parts)
  for (const [at, step] of steps.entries()) {
    const needsResults =
      at > 0 &&
      WORKS_ON_RESULTS.test(step.task) &&
      (step.task.length <= SHORT_TASK || POINTS_TO_RESULTS.test(step.task))
    if (needsResults) step.after = steps.slice(0, at).flatMap(({ id, after }) => (after.length ? [] : id))
  }
  return steps.some(({ after }) => after.length > 0) ? steps : null
}
