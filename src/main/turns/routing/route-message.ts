// Decides who answers a message: the assistant itself, one coding agent, or several. Only an "@", the user's choice beside the message or
// the plan of a model puts an agent to work. All else goes to the assistant, which can hand it over.

import { AGENT_PROFILES, type AgentId, agentDisplayName } from '../../../shared/agent-profiles.ts'
import { isDocFile } from '../../../shared/documents.ts'
import { defaultAgent, pickMentioned } from './pick-agent.ts'
import { isForLater, planByRules } from './plan/plan-by-rules.ts'
import type { TeamPlan } from './plan/plan-shape.ts'
import type { PlanVerdict } from './plan/read-plan.ts'
import { stepsOf } from './plan/split-ask.ts'
import { stepLegText } from './plan/step-text.ts'
import type { Facts, Route, SingleWork } from './route.ts'
import { guarded, withoutAgents } from './route-guards.ts'
import { judgedFolder, latestRunReference, secondOpinionText } from './second-opinion.ts'
import { chainRoute, reviewRoute, togetherOrSplitRoute } from './team-route.ts'
import { parseMentions, taskIn } from './words/agent-mentions.ts'
import { fixNameTypos, NAMES } from './words/agent-names.ts'
import { looksAgentish } from './words/agent-work.ts'
import { namedAgents } from './words/asked-agents.ts'

export interface Reading {
  /** The message with the names of agents spelt right. */
  text: string
  /** The agents with an "@". Without a team, only the first counts. */
  tags: AgentId[]
  /** What is to be done, without the words that speak to agents. */
  task: string
  /** Unless a model finds a task in it, the message consists of names alone, and it is open what the agents are to do. */
  asksNothing: boolean
  /** A model has to find out who does what, and when. */
  needsPlanner: boolean
}

const NAMES_ONLY = new RegExp(`@?(?:${NAMES})(?![a-z0-9])|\\b(?:and|or)\\b|[和与跟或]`, 'gi')

export function readMessage({
  text: sent,
  typed,
  hasImages,
  files,
  chosen,
  settings: { agentTeam },
}: Pick<Facts, 'text' | 'typed' | 'hasImages' | 'files' | 'chosen' | 'settings'>): Reading {
  const text = fixNameTypos(sent)
  const { agents } = parseMentions(fixNameTypos(typed))
  const tags = agentTeam ? agents : agents.slice(0, 1)
  const named = agentTeam ? [...tags, ...namedAgents(typed)] : tags
  const areOnlyNames = (words: string) =>
    named.length > 0 && !/[\p{L}\p{N}]/u.test(words.replace(NAMES_ONLY, ''))
  return {
    text,
    tags,
    task: taskIn(text),
    asksNothing: areOnlyNames(parseMentions(text).stripped) && agentTeam && !hasImages && files.length === 0,
    // Only a model can tell "@claude check @codex" from "@claude und @codex".
    needsPlanner: !areOnlyNames(text) && (named.length > 0 || chosen.mode === 'agent'),
  }
}

/** Without a model that says so, a message with fewer characters may refer to what was said before. */
const SHORT_MESSAGE = 40

/** `verdict` is what a model has planned; null if none was asked or none has answered. */
export function routeMessage(facts: Facts, reading: Reading, verdict: PlanVerdict | null): Route {
  const plan = planFor(facts, reading, verdict)
  const refersBack = verdict?.ok ? verdict.plan.refersBack : reading.task.length < SHORT_MESSAGE
  const route = { ...guarded(choose(facts, reading, plan), facts), refersBack }
  return facts.quotesMail ? withoutAgents(route, facts) : route
}

type Plan = TeamPlan & { isPlanned: boolean }

function planFor(
  { rows, chosen, settings: { agentTeam } }: Facts,
  { text, tags, task }: Reading,
  verdict: PlanVerdict | null,
): Plan | null {
  if (verdict?.ok && (agentTeam || verdict.plan.mode === 'later')) return { ...verdict.plan, isPlanned: true }
  const byRules = { notWorking: [], isPlanned: false }
  const [agent] = tags
  if (!verdict?.ok && (agent || chosen.mode === 'agent') && isForLater(text)) {
    return { ...byRules, mode: 'later', steps: [] }
  }
  if (!agent) return null
  if (!agentTeam) return { ...byRules, mode: 'single', steps: stepsOf([{ agent, task }]) }
  const latest = latestRunReference(rows)
  const plan = planByRules(text, { hasRecentRun: latest?.isRecent === true, isPassed: latest?.isPassed })
  return plan && { ...plan, isPlanned: false }
}

function choose(facts: Facts, reading: Reading, plan: Plan | null): Route {
  if ((reading.asksNothing && !plan?.isPlanned) || plan?.mode === 'clarify')
    return question(namedAgents(reading.text))
  const usual = defaultAgent(facts)
  const own: Route = {
    who: { kind: 'assistant' },
    note: '',
    chips: [],
    mayDelegate: usual || facts.isSearching ? 'usual' : null,
  }
  switch (plan?.mode) {
    case 'later':
      return { ...own, isForLater: true, mayDelegate: own.mayDelegate && (reading.tags[0] ?? 'usual') }
    case 'review':
      return { ...own, ...reviewRoute(plan, facts) }
    case 'chain':
      return { ...own, ...chainRoute(plan.steps, facts, reading.task) }
    case 'split':
    case 'together':
      return { ...own, ...togetherOrSplitRoute(plan.mode, plan.steps, facts, reading.task) }
    case 'single':
    case 'second_opinion':
      return { ...own, ...singleRoute(plan, facts, reading) }
  }
  // The assistant sees pictures by itself.
  if (facts.chosen.mode === 'agent' && !facts.hasImages) return { ...own, ...chosenRoute(facts, reading) }
  // It can only read documents.
  const canRead = facts.files.every(({ name }) => isDocFile(name))
  if (!canRead && usual) return { ...own, who: alone(usual, reading) }
  return { ...own, lacksAgent: !own.mayDelegate && looksAgentish(reading.text) }
}

const alone = (agent: AgentId, { task }: Reading): SingleWork => ({ kind: 'agent', agent, text: task, task })

/** The user wants an agent to answer, whatever the message says. */
function chosenRoute(facts: Facts, reading: Reading): Partial<Route> {
  const { agentId } = facts.chosen
  if (!agentId) {
    const agent = defaultAgent(facts)
    return agent ? { who: alone(agent, reading) } : { lacksAgent: true }
  }
  const picked = pickMentioned(agentId, reading.task, facts)
  return 'agent' in picked ? { who: alone(picked.agent, reading), note: picked.note } : picked
}

function singleRoute(plan: Plan, facts: Facts, { tags, task: ownTask }: Reading): Partial<Route> {
  const { rows, text, workspace } = facts
  const [step] = plan.steps
  // What is meant for one agent alone reaches it in the user's words.
  const isPlain = tags.length === 1 && tags[0] === step!.agent
  const task = isPlain ? ownTask : step!.task
  const object = plan.notWorking.find(({ as }) => as === 'object')?.agent
  const run = latestRunReference(rows, object) ?? latestRunReference(rows)
  const judged = plan.mode === 'second_opinion' && run?.run.agent !== step!.agent ? run : null
  const picked = pickMentioned(step!.agent, task, facts, judged?.run.agent)
  if (!('agent' in picked)) return picked
  const { agent, note } = picked
  if (judged) {
    const place = facts.taskFolder(judged.run) ?? workspace
    const judges = { run: judged.run, workspace: judgedFolder(judged.run, place) }
    const told = secondOpinionText(judged, parseMentions(text).stripped || text, place)
    return { who: { kind: 'agent', agent, text: told, task: ownTask, judges }, note }
  }
  // The agent works on with what another one has found.
  const input = object && run ? [{ agent: run.run.agent, task: run.run.task, output: run.reply }] : []
  const told = isPlain && input.length === 0 ? task : stepLegText(plan, step!, text, input)
  return { who: { kind: 'agent', agent, text: told, task }, note }
}

/** Asks the user what the agents are to do. */
function question(agents: readonly AgentId[]): Route {
  const names = agents.map(agentDisplayName)
  const word = AGENT_PROFILES[agents[0]!].mention
  const texts = {
    en: `What should ${names.join(' and ')} do? Write it after the tag, e.g. "@${word} find out why the tests in this repo fail".`,
    zh: `想让 ${names.join('、')} 做什么？接在 @${word} 后面写就行，比如「@${word} 看看这个仓库的测试为什么失败」。`,
  }
  return { who: { kind: 'question', texts }, note: '', chips: [], mayDelegate: null }
}
