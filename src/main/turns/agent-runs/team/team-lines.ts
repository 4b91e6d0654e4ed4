// The lines with which the assistant says how several agents work on a message.

import { type AgentId, agentDisplayName } from '../../../../shared/agent-profiles.ts'
import type { Texts } from '../../../../shared/interface-language.ts'
import type { Speaking } from '../../../assistant/conversation/speaking.ts'
import { type PlanStep, planWaves } from '../../routing/plan/plan-shape.ts'

/**
 * `isSplit` means that each agent does a different part. `hasCopies` means that each works in a
 * copy of its own, which is possible with or without a split.
 */
interface Team {
  agents: readonly AgentId[]
  isSplit: boolean
  hasCopies: boolean
}

/** For agents that work together on one task, or with the work split between them. */
export function teamHandedTo({ say }: Pick<Speaking, 'say'>, { agents, isSplit, hasCopies }: Team): string {
  const names = listed(agents)
  // The split is looked at first, since agents with separate parts may have copies too, and then
  // there is no single result to adopt.
  if (isSplit) {
    const copies = hasCopies ? { en: ', in its own copy', zh: '，各自在自己的副本里' } : { en: '', zh: '' }
    return say({
      en: `Handed to ${names.en} — each takes its own part${copies.en}, then I write it up.`,
      zh: `交给 ${names.zh} 了，各做各的那部分${copies.zh}，做完我汇总。`,
    })
  }
  if (hasCopies) {
    return say({
      en: `Handed to ${names.en} — each works in its own copy, then I compare and you adopt one.`,
      zh: `交给 ${names.zh} 了，各自在自己的副本里做，做完我对比，你挑一份采用。`,
    })
  }
  return say({
    en: `Handed to ${names.en} — each works on it, then I merge.`,
    zh: `交给 ${names.zh} 了，各自来，做完我汇总。`,
  })
}

/** For agents that build on the results of others. */
export function chainHandedTo(
  { say }: Pick<Speaking, 'say'>,
  steps: readonly PlanStep[],
  writesFolder: (step: PlanStep) => boolean,
): string {
  // `steps` must not be empty: with no waves the test below would hold, and there would be no
  // first agent to name.
  const waves = planWaves(steps)
  const [first = [], ...later] = waves
  // With one agent per wave the line is a plain sequence. A, then B, then C gives "A goes first,
  // then hands its result to B, then C."
  if (waves.every((wave) => wave.length === 1)) {
    const rest = later.flat().map(({ agent }) => agentDisplayName(agent))
    const name = agentDisplayName(first[0]!.agent)
    return say({
      en: `${name} goes first, then hands its result to ${rest.join(', then ')}.`,
      zh: `${name} 先做，做完交给 ${rest.join('，再交给 ')}。`,
    })
  }
  const names = later.map((wave) => waveName(wave, writesFolder))
  // The verb is singular only if exactly one agent comes later. A and B followed by C gives "C
  // works", and with D after C it becomes "C, then D work".
  const verb = later.length === 1 && later[0]!.length === 1 ? 'works' : 'work'
  const begins = firstWave(first, writesFolder)
  return say({
    en: `${begins.en}, then ${names.map(({ en }) => en).join(', then ')} ${verb} from their results.`,
    zh: `${begins.zh}，做完交给 ${names.map(({ zh }) => zh).join('，再交给 ')}。`,
  })
}

function firstWave(wave: readonly PlanStep[], writesFolder: (step: PlanStep) => boolean): Texts {
  const name = waveName(wave, writesFolder)
  // `waveName` already says that these agents take turns, so "side by side" would contradict it.
  if (wave.filter(writesFolder).length > 1) return name
  return wave.length === 1
    ? { en: `${name.en} goes first`, zh: `${name.zh} 先做` }
    : { en: `${name.en} go first side by side`, zh: `${name.zh} 先各做各的` }
}

/** Steps that change the same folder take turns. */
function waveName(wave: readonly PlanStep[], writesFolder: (step: PlanStep) => boolean): Texts {
  const agents = wave.map(({ agent }) => agent)
  // The same limit as in `runChain`: from two writers on, the steps of a wave run one at a time.
  // Both places have to change together, or the line would announce another order than the one
  // that is kept.
  if (wave.filter(writesFolder).length < 2) return listed(agents)
  const [first, ...others] = agents
  // Readers are among the others as well, since the whole wave takes turns.
  const rest = listed(others)
  return {
    en: `${agentDisplayName(first!)} changes the folder first, then ${rest.en} (same folder, one at a time)`,
    zh: `${agentDisplayName(first!)} 先改，${rest.zh} 接着改（同一个文件夹，轮流来）`,
  }
}

/**
 * Joins the names separately for each language: three agents give "A and B and C" in English and
 * "A、B、C" in Chinese.
 */
function listed(agents: readonly AgentId[]): Texts {
  const names = agents.map(agentDisplayName)
  return { en: names.join(' and '), zh: names.join('、') }
}
