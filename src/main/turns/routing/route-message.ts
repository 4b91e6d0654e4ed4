// Decides who answers a message: the assistant itself, one coding agent, or several.

import { AGENT_PROFILES, type AgentId, agentDisplayName } from '../../../shared/agent-profiles.ts'
import { isDocFile } from '../../../shared/documents.ts'
import type { TeamPlan } from '../agent-runs/plan-shape.ts'
import type { PlanVerdict } from '../agent-runs/read-plan.ts'
import { stepLegText } from '../agent-runs/step-text.ts'
import { fixNameTypos, NAMES } from './agent-names.ts'
import { looksAgentish } from './agent-work.ts'
import { askedAgents, namedAgents, plannerNeeded, pointsBack } from './asked-agents.ts'
import { withEarlierRequest } from './earlier-request.ts'
import { parseMentions, taskIn } from './mentions.ts'
import { defaultAgent, pickMentioned, readyAgents } from './pick-agent.ts'
import { planByRules } from './recipes.ts'
import type { Facts, Route, SingleWork } from './route.ts'
import { guarded, withoutAgents } from './route-guards.ts'
import { isScheduleAsk } from './schedule-ask.ts'
import { judgedFolder, latestRunReference, secondOpinionText } from './second-opinion.ts'
import { relayRoute, reviewRoute, sideBySideRoute } from './team-route.ts'

export interface Reading {
  /** The message with the names of agents spelt right. */
  text: string
  /** The agents with an "@". */
  tags: AgentId[]
  /** What is to be done, without the words that speak to agents. */
  task: string
  isScheduleAsk: boolean
  /** Names of agents in the message decide who works on it. */
  readsNames: boolean
  /** The message consists of names alone. */
  isOnlyNames: boolean
  /** A model has to find out who does what. */
  needsPlanner: boolean
}

const NAMES_ONLY = new RegExp(`@?(?:${NAMES})(?![a-z0-9])|\\b(?:and|or)\\b|[和与跟或]`, 'gi')

export function readMessage({ text: typed, hasImages, files, chosen, settings, taskTitles }: Facts): Reading {
  const text = fixNameTypos(typed)
  const { agents: tags } = parseMentions(text)
  const isSchedule = chosen.mode !== 'agent' && !hasImages && isScheduleAsk(text, taskTitles)
  const readsNames = settings.agentTeam && !hasImages && !isSchedule
  const named = readsNames ? namedAgents(text) : []
  const isOnlyNames =
    named.length > 0 && files.length === 0 && !/[\p{L}\p{N}]/u.test(text.replace(NAMES_ONLY, ''))
  const asked = readsNames ? askedAgents(text) : []
  return {
    text,
    tags,
    task: taskIn(text),
    isScheduleAsk: isSchedule,
    readsNames,
    isOnlyNames,
    needsPlanner: !isOnlyNames && asked.length > 0 && plannerNeeded(text, tags),
  }
}

/** `verdict` is what a model has planned; null if none was asked or none has answered. */
export function routeMessage(facts: Facts, reading: Reading, verdict: PlanVerdict | null): Route {
  if (reading.isOnlyNames) return question(namedAgents(reading.text))
  const plan = planFor(facts, reading, verdict)
  if (plan?.mode === 'clarify') return question(namedAgents(reading.text))
  const route = guarded(choose(facts, reading, plan), facts)
  return facts.quotesMail ? withoutAgents(route, facts) : route
}

type Plan = TeamPlan & { isPlanned: boolean }

const NOBODY: Plan = { mode: 'none', steps: [], notWorking: [], isPlanned: true }

function planFor(
  { rows }: Facts,
  { text, tags, readsNames }: Reading,
  verdict: PlanVerdict | null,
): Plan | null {
  if (!readsNames) return null
  if (verdict?.ok) return { ...verdict.plan, isPlanned: true }
  if (verdict?.unsafe && tags.length === 0) return NOBODY
  const latest = latestRunReference(rows)
  const plan = planByRules(text, { hasRecentRun: latest?.isRecent === true, isPassed: latest?.isPassed })
  if (plan) return { ...plan, isPlanned: false }
  return namedAgents(text).length > 0 ? NOBODY : null
}

function choose(facts: Facts, reading: Reading, plan: Plan | null): Route {
  const own: Route = {
    who: { kind: 'assistant' },
    note: '',
    chips: [],
    mayDelegate: defaultAgent(facts),
  }
  // Agents don't get the pictures.
  if (facts.hasImages) return { ...own, mayDelegate: null }
  switch (plan?.mode) {
    case 'review':
      return { ...own, ...reviewRoute(plan, facts) }
    case 'chain':
      return { ...own, ...relayRoute(plan, facts, reading.task) }
    case 'split':
    case 'together':
      return { ...own, ...sideBySideRoute(plan, facts, reading.task) }
    case 'single':
    case 'second_opinion':
      return { ...own, ...singleRoute(plan, facts, reading) }
  }
  if (facts.chosen.mode === 'agent') return { ...own, ...chosenRoute(facts, reading) }
  if (reading.isScheduleAsk) return own
  return { ...own, ...(plan ? mentionRoute(facts, reading) : unaddressedRoute(facts, reading)) }
}

const alone = (agent: AgentId, task: string, { rows }: Facts): SingleWork => ({
  kind: 'agent',
  agent,
  text: withEarlierRequest(task, rows),
  task,
})

/** The user wants an agent to answer, whatever the message says. */
function chosenRoute(facts: Facts, { task }: Reading): Partial<Route> {
  const { agentId } = facts.chosen
  if (!agentId) {
    const agent = defaultAgent(facts)
    return agent ? { who: alone(agent, task, facts) } : { lacksAgent: true }
  }
  const picked = pickMentioned(agentId, task, facts)
  return 'agent' in picked ? { who: alone(picked.agent, task, facts), note: picked.note } : picked
}

/** The message only talks about agents, so none of them is put to work for it. */
function mentionRoute({ rows }: Facts, { text }: Reading): Partial<Route> {
  const isAboutRun = latestRunReference(rows)?.isRecent && pointsBack(text)
  return looksAgentish(text) && !isAboutRun ? {} : { mayDelegate: null }
}

/** The message names no agent, or the user doesn't want names to count. */
function unaddressedRoute(facts: Facts, { text, task }: Reading): Partial<Route> {
  const ready = readyAgents(facts.agents)
  const named = facts.settings.agentTeam ? undefined : askedAgents(text).find((id) => ready.includes(id))
  const isAgentish = looksAgentish(text)
  // The assistant can only read documents.
  const canRead = facts.files.every(({ name }) => isDocFile(name))
  if (!named && !isAgentish && canRead) return {}
  const agent = named ?? defaultAgent(facts)
  return agent ? { who: alone(agent, task, facts) } : { lacksAgent: isAgentish }
}

function singleRoute(plan: Plan, facts: Facts, { task }: Reading): Partial<Route> {
  const { rows, text, workspace } = facts
  const [step] = plan.steps
  const object = plan.notWorking.find(({ as }) => as === 'object')?.agent
  const run = latestRunReference(rows, object) ?? latestRunReference(rows)
  const judged = plan.mode === 'second_opinion' && run?.run.agent !== step!.agent ? run : null
  const picked = pickMentioned(step!.agent, step!.task, facts, judged?.run.agent)
  if (!('agent' in picked)) return picked
  const { agent, note } = picked
  if (judged) {
    const place = facts.taskFolder(judged.run) ?? workspace
    const judges = { run: judged.run, workspace: judgedFolder(judged.run, place) }
    const told = secondOpinionText(judged, parseMentions(text).stripped || text, place)
    return { who: { kind: 'agent', agent, text: told, task, judges }, note }
  }
  // The agent works on with what another one has found.
  const input = object && run ? [{ agent: run.run.agent, task: run.run.task, output: run.reply }] : []
  const told =
    plan.isPlanned || input.length > 0
      ? stepLegText(plan, step!, text, input)
      : withEarlierRequest(task, rows)
  return { who: { kind: 'agent', agent, text: told, task: step!.task }, note }
}

/** Asks the user what the agents shall do. */
function question(agents: readonly AgentId[]): Route {
  const names = agents.map(agentDisplayName)
  const word = AGENT_PROFILES[agents[0]!].mention
  const texts = {
    en: `What should ${names.join(' and ')} do? Write it after the tag, e.g. "@${word} find out why the tests in this repo fail".`,
    zh: `想让 ${names.join('、')} 做什么？接在 @${word} 后面写就行，比如「@${word} 看看这个仓库的测试为什么失败」。`,
  }
  return { who: { kind: 'question', texts }, note: '', chips: [], mayDelegate: null }
}
