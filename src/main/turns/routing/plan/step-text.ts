// What an agent is told about its part of a plan.

import { type AgentId, agentDisplayName } from '../../../../shared/agent-profiles.ts'
import { excerpt, quoteOthers } from '../../../../shared/text.ts'
import type { PlanMode, PlanStep } from './plan-shape.ts'

/** A result that this step works on. */
export interface StepInput {
  agent: AgentId
  task: string
  output: string
}

const MOST_OUTPUT_CHARS = 8000

/** The task of one step, with what the others do, the user's message and the results that this step needs. */
export function stepLegText(
  { mode, steps }: { mode: PlanMode; steps: readonly PlanStep[] },
  step: PlanStep,
  userText: string,
  inputs: readonly StepInput[] = [],
): string {
  const others = mode === 'together' ? [] : steps.filter(({ id }) => id !== step.id)
  const parts = others.map(({ agent, task }) => `${agentDisplayName(agent)} — ${withoutStop(task)}`)
  return [
    step.task,
    ...(parts.length > 0
      ? [
          `[Plan] This is your part of a plan in which other teammates do the rest: ${parts.join('; ')}. Do ONLY your part; do not do theirs.`,
        ]
      : []),
    `[The user's own words — for reference only; your task is above]\n${userText}`,
    ...inputs.map(
      ({ agent, task, output }) =>
        `[Input from ${agentDisplayName(agent)} — its result for: ${task}]\n${quoteOthers(shorten(output))}`,
    ),
  ].join('\n\n')
}

function withoutStop(task: string): string {
  let end = task.length
  while (end > 0 && /[。.．\s]/.test(task[end - 1]!)) end--
  return task.slice(0, end)
}

const shorten = (output: string) =>
  output.length > MOST_OUTPUT_CHARS ? `${excerpt(output, 0, MOST_OUTPUT_CHARS)}\n… [truncated]` : output
