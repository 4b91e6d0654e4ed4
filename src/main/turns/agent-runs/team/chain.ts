// Agents that build on each other's results. Those that don't need each other work at the same time.

import { readOnly } from '../../../workspaces/workspaces.ts'
import type { AgentTurn } from '../../agent-turn.ts'
import { type PlanStep, planWaves } from '../../routing/plan/plan-shape.ts'
import { stepLegText } from '../../routing/plan/step-text.ts'
import { changesFiles } from '../../routing/words/ask-words.ts'
import { writeUp } from '../write-up.ts'
import { chainHandedTo } from './team-lines.ts'
import { allEnded, type LegResult, postedLeg, report, throwIfAllFailed } from './team-report.ts'

/** `note` stands above the first card. */
export async function runChain(turn: AgentTurn, steps: readonly PlanStep[], note = ''): Promise<string> {
  const { asked, workspace } = turn
  // Without a workspace, or with one for reading only, no step counts as writing, whatever its
  // task says.
  const mayWrite = workspace !== null && workspace.level !== 'read'
  const writesFolder = ({ task }: PlanStep) => mayWrite && changesFiles(task)
  const results = new Map<string, LegResult>()
  // These words belong above the first card only, so `run` takes them and leaves an empty string
  // for the others.
  let words = [chainHandedTo(turn, steps, writesFolder), note].filter(Boolean).join(' ')

  async function run(step: PlanStep): Promise<void> {
    // Both lines run before the first `await`. Of several steps that start together, just the
    // first one gets the words.
    const above = words
    words = ''
    const inputs = steps
      .filter(({ id }) => step.after.includes(id))
      .map(({ id, agent, task }) => ({ agent, task, output: results.get(id)!.text }))
    // An undefined workspace makes the leg use that of the turn, with its right to write. A step
    // whose task doesn't ask for changes gets a read-only one.
    const leg = {
      agent: step.agent,
      task: stepLegText({ mode: 'chain', steps }, step, asked, inputs),
      workspace: writesFolder(step) ? undefined : readOnly(workspace),
      isPart: true,
    }
    // The later steps get what the first ones have made of the files.
    const own = { ...turn, files: step.after.length === 0 ? turn.files : [] }
    results.set(step.id, await postedLeg(own, leg, { task: step.task, role: 'step', words: above }))
  }

  // A wave ends before the next begins, so `run` finds a result for each step that it builds on.
  for (const wave of planWaves(steps)) {
    turn.signal.throwIfAborted()
    // A skipped step isn't ok either, so a failure travels on: if B builds on A and C on B, a
    // failed A skips both.
    const hasInputs = ({ after }: PlanStep) => after.every((id) => results.get(id)?.ok)
    const ready = wave.filter(hasInputs)
    for (const { id } of wave.filter((step) => !hasInputs(step))) {
      results.set(id, { ok: false, text: 'skipped: a step it builds on did not finish', error: null })
    }
    // With two or more writers the whole wave goes one at a time, readers included. A single
    // writer may work beside the readers.
    if (ready.filter(writesFolder).length > 1) for (const step of ready) await run(step)
    else await allEnded(ready.map(run))
  }

  throwIfAllFailed(steps.map(({ id }) => results.get(id)!))
  const final = steps.at(-1)!
  const reports = steps.map((step) => {
    const mark = step === final ? ' (final step)' : ''
    return report(step.agent, `${mark} — task: ${step.task}`, results.get(step.id)!)
  })
  return writeUp(turn, reports, {
    status: { en: 'Writing it up…', zh: '正在整理结果…' },
    teamwork: { mode: 'chain', final: final.agent, isFinalDone: results.get(final.id)!.ok },
  })
}
