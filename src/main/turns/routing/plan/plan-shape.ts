// What a plan for coding agents looks like, and which forms of it can be carried out.

import type { AgentId } from '../../../../shared/agent-profiles.ts'
import { isBareReview, speaksOfEarlier } from '../words/ask-words.ts'

export const MODES = [
  'single',
  'together',
  'split',
  'chain',
  'review',
  'second_opinion',
  'later',
  'none',
  'clarify',
] as const
export type PlanMode = (typeof MODES)[number]
/** The modes in which several agents work on a message. */
export type TeamMode = Extract<PlanMode, 'together' | 'split' | 'chain' | 'review'>

/** No more agents than this work on one message. */
export const MOST_AGENTS = 3

export interface PlanStep {
  id: string
  agent: AgentId
  task: string
  /** The earlier steps whose results this step needs. */
  after: string[]
}

export interface TeamPlan {
  mode: PlanMode
  /** Empty if nobody works now, or if it is open what the agents are to do. */
  steps: PlanStep[]
  /** Agents that the message names without giving them work: what they did is judged, or they are only talked about. */
  notWorking: { agent: AgentId; as: 'object' | 'topic' }[]
  /** The message can't be understood without what was said before it. */
  refersBack?: boolean
  /** What the message wants of Ombrel besides the work of the agents and its result. */
  forOmbrel?: string
}

export interface PlanContext {
  /** The message as the user has typed it. */
  text: string
  /** The agents with an "@", in their order. */
  atAgents: readonly AgentId[]
  /** Whether an agent has finished something recently that may be judged. */
  hasRecentRun: boolean
  recentRunAgent?: AgentId
}

const JUDGES =
  /review|审|复核|检查|核对|把关|评审|点评|毛病|对吗|对不|正确|准确|靠谱|有没有(?:问题|错|漏洞|bug)|有问题吗|怎么样|同意|看看|看一下|看下|过一遍|\b(?:agree|right|correct|accurate|check|judge|verify|assess)\b/i
const squash = (task: string) => task.toLowerCase().replace(/\s+/g, '')
const haveOneTask = (steps: readonly PlanStep[]) => new Set(steps.map(({ task }) => squash(task))).size === 1

/** Gives a plan the mode that its steps have. The steps themselves never change: nobody gets work or loses it here. */
export function withFittingMode(plan: TeamPlan, context: PlanContext): TeamPlan {
  const [first] = plan.steps
  if (!first) return plan
  const mode = modeOfSteps(plan)
  const { text, hasRecentRun, recentRunAgent: judged } = context
  // Nobody judges their own work.
  const mayJudge = hasRecentRun && JUDGES.test(first.task) && first.agent !== judged
  if (mode === 'second_opinion') return { ...plan, mode: mayJudge ? mode : 'single' }
  const isAboutRun = speaksOfEarlier(text) || isBareReview(text)
  if (mode !== 'single' || !mayJudge || !judged || !isAboutRun) return { ...plan, mode }
  return {
    ...plan,
    mode: 'second_opinion',
    notWorking: [...plan.notWorking, { agent: judged, as: 'object' }],
  }
}

function modeOfSteps({ mode, steps }: TeamPlan): PlanMode {
  const waits = steps.some(({ after }) => after.length > 0)
  if (mode === 'chain' && !waits) return steps.length > 1 ? 'split' : 'single'
  if (mode !== 'together' && mode !== 'split') return mode
  if (waits) return 'chain'
  if (steps.length === 1) return mode
  return haveOneTask(steps) ? 'together' : 'split'
}

/** Why a plan with steps can't be carried out; null if it can. */
export function shapeFault({ mode, steps }: TeamPlan): string | null {
  const agents = new Set(steps.map(({ agent }) => agent)).size
  if (mode === 'single' || mode === 'second_opinion') {
    return steps.length === 1 ? null : `${mode} with ${steps.length} steps`
  }
  if (mode === 'together' || mode === 'split') {
    return steps.length > 1 && agents === steps.length ? null : `${mode} needs distinct teammates`
  }
  if (mode === 'chain') return steps.length > 1 ? null : 'chain of one'
  const [writer, reviewer] = steps
  const isReview = steps.length === 2 && agents === 2 && reviewer!.after.includes(writer!.id)
  return isReview ? null : 'review shape'
}

/** The steps in the order in which they can run: those of one wave at the same time, each wave after the one before. */
export function planWaves(steps: readonly PlanStep[]): PlanStep[][] {
  const waves: PlanStep[][] = []
  const done = new Set<string>()
  let left = [...steps]
  while (left.length > 0) {
    const wave = left.filter(({ after }) => after.every((id) => done.has(id)))
    if (wave.length === 0) break
    waves.push(wave)
    for (const { id } of wave) done.add(id)
    left = left.filter((step) => !wave.includes(step))
  }
  return waves
}
