// Reads the plan that a model has made for coding agents. The plan decides who may change files, so a plan with any fault is
// refused as a whole and never repaired.

import { type AgentId, isAgentId } from '../../../../shared/agent-profiles.ts'
import { inOneLine } from '../../../../shared/text.ts'
import { list, record, trimmed } from '../../../../shared/untrusted.ts'
import { askedAgents, namedAgents } from '../words/asked-agents.ts'
import {
  MODES,
  MOST_AGENTS,
  type PlanContext,
  type PlanMode,
  type PlanStep,
  shapeFault,
  type TeamPlan,
  withFittingMode,
} from './plan-shape.ts'

/** `unsafe` means that the plan gives work to an agent that the user hasn't asked. `why` never quotes the model. */
export type PlanVerdict = { ok: true; plan: TeamPlan } | { ok: false; why: string; unsafe: boolean }

const MOST_STEPS = 4
const MOST_ID_CHARS = 8
const MOST_TASK_CHARS = 4000

class Refusal extends Error {
  readonly unsafe: boolean
  constructor(why: string, { unsafe = false } = {}) {
    super(why)
    this.unsafe = unsafe
  }
}

export function parsePlan(answer: unknown, context: PlanContext): PlanVerdict {
  try {
    return { ok: true, plan: readPlan(answer, context) }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return { ok: false, why: error.message, unsafe: error.unsafe }
  }
}

function readPlan(answer: unknown, context: PlanContext): TeamPlan {
  if (typeof answer !== 'object' || answer === null) throw new Refusal('not an object')
  const { mode, steps: given, not_working, refers_back, for_ombrel } = record(answer)
  if (!MODES.includes(mode as PlanMode)) throw new Refusal('bad mode')
  // Whatever the model says about the work, it isn't for now.
  if (mode === 'later') return { mode, steps: [], notWorking: [] }
  const steps = list(given)
  const notWorking = readNotWorking(list(not_working))
  const refersBack = refers_back === true
  if (steps.length === 0) {
    return { mode: idleMode(mode as PlanMode, context), steps: [], notWorking, refersBack }
  }
  if (mode === 'none' || mode === 'clarify') throw new Refusal(`${mode} with steps`)
  if (steps.length > MOST_STEPS) throw new Refusal(`${steps.length} steps`)

  const read = readSteps(steps, askedAgents(context.text).concat(context.atAgents))
  const working = new Set(read.map(({ agent }) => agent))
  if (working.size > MOST_AGENTS) throw new Refusal(`${working.size} teammates`)
  const dropped = context.atAgents.find(
    (id) => !working.has(id) && !notWorking.some(({ agent }) => agent === id),
  )
  if (dropped) throw new Refusal(`@${dropped} dropped`)

  const forOmbrel = inOneLine(trimmed(for_ombrel))
  const wanted = { mode: mode as PlanMode, steps: read, notWorking, refersBack, forOmbrel }
  const plan = withFittingMode(wanted, context)
  const fault = shapeFault(plan)
  if (fault) throw new Refusal(fault)
  return plan
}

/** The mode of a plan without steps. */
function idleMode(mode: PlanMode, { text, atAgents }: PlanContext): PlanMode {
  const isTagged = atAgents.length > 0
  if (mode === 'clarify') {
    if (namedAgents(text).length === 0) throw new Refusal('clarify with nobody named')
    return mode
  }
  if (isTagged) throw new Refusal(mode === 'none' ? 'none despite an @' : '0 steps')
  return 'none'
}

function readNotWorking(entries: readonly unknown[]): TeamPlan['notWorking'] {
  const found = new Map<AgentId, 'object' | 'topic'>()
  for (const { agent, as } of entries.map(record)) {
    if (isAgentId(agent) && !found.has(agent)) found.set(agent, as === 'object' ? 'object' : 'topic')
  }
  return [...found].map(([agent, as]) => ({ agent, as }))
}

function readSteps(steps: readonly unknown[], asked: readonly AgentId[]): PlanStep[] {
  const read: PlanStep[] = []
  const isKnown = (id: unknown) => read.some((step) => step.id === id)
  for (const step of steps.map(record)) {
    const id = typeof step.id === 'string' ? step.id.trim() : ''
    if (!id || id.length > MOST_ID_CHARS || isKnown(id)) throw new Refusal('bad id')
    const { agent } = step
    if (!isAgentId(agent)) throw new Refusal('bad agent')
    if (!asked.includes(agent)) throw new Refusal(`${agent} not asked`, { unsafe: true })
    const task = typeof step.task === 'string' ? step.task.trim() : ''
    if (task.length < 2 || task.length > MOST_TASK_CHARS) throw new Refusal(`task length ${task.length}`)
    const after = waitsFor(step.after)
    if (!after.every(isKnown)) throw new Refusal('bad after')
    read.push({ id, agent, task, after })
  }
  return read
}

/** Models also write a single id without a list around it. */
function waitsFor(after: unknown): string[] {
  if (typeof after === 'string') return after ? [after] : []
  return list(after).filter((id) => typeof id === 'string')
}
