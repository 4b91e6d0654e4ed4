// Knows which coding agents can take work now. Their programs are asked rarely, and runs report what they notice: that
// nobody is signed in, or that the account has reached its usage limit. None of this is stored.

import type { AgentCondition, AgentId } from '../../shared/agent-profiles.ts'
import type { AgentHealth } from '../../shared/contract/bot-agents.ts'
import { createHook } from '../foundation/hook.ts'
import { type AgentInfo, detectAgents } from './find-agents.ts'
import type { FailureReason } from './output/agent-failure.ts'
import { type AgentProbe, probeAgent } from './probe-agent.ts'

/** Emitted when an agent can take work again, or no longer can. */
export const agentsChanged = createHook<[agents: AgentHealth[]]>()

interface Quota {
  /** Null if the agent didn't say when its limit ends. */
  resumesAt: number | null
  /** Until when Ombrel believes that the limit is reached. */
  until: number
}

interface Problem {
  state: 'needs_login' | 'unsupported'
  noticedAt: number
  /** That of the program that was too old. */
  version?: string
}

interface Known {
  probe?: AgentProbe & { at: number }
  quota?: Quota
  problem?: Problem
  resumeTimer?: NodeJS.Timeout
}

const FIRST_CHECK_MS = 15_000
const CHECK_MS = 6 * 60 * 60_000
/**
 * After this time, an agent is asked again if it could not say whether it works, or if the user may have signed in or
 * updated it meanwhile.
 */
const RECHECK_MS = 60_000
const QUOTA_WITHOUT_END_MS = 60 * 60_000
const READY_MS = 10 * 60_000

const known: Record<AgentId, Known> = { claude: {}, gemini: {}, codex: {}, cursor: {} }
let running: Promise<AgentHealth[]> | undefined
let lastTold = ''

/** Returns all agents with their states. With `refresh`, agents are looked for and asked again. */
export function agentsWithHealth(refresh = false): Promise<AgentHealth[]> {
  if (running && !refresh) return running
  const check = checkAll(refresh).finally(() => {
    if (running === check) running = undefined
  })
  running = check
  return check
}

/** Returns the state of one agent, which is asked again if the last time was longer ago than `maxAgeMs`. */
export async function agentReadyNow(id: AgentId, maxAgeMs = READY_MS): Promise<AgentHealth> {
  const agent = (await detectAgents()).find((one) => one.id === id)!
  const { probe } = known[id]
  if (agent.path && (!probe || Date.now() - probe.at > maxAgeMs)) await probeOne(agent)
  return (await agentsWithHealth()).find((one) => one.id === id)!
}

export async function anotherReadyAgent(...not: (AgentId | undefined)[]): Promise<AgentId | undefined> {
  return (await agentsWithHealth()).find(({ id, state }) => state === 'ready' && !not.includes(id))?.id
}

/** Records that the account of an agent has reached its usage limit. `resumesAt` is null if the agent didn't say until when. */
export function recordQuota(id: AgentId, resumesAt: number | null): void {
  const now = Date.now()
  const before = known[id].quota?.resumesAt ?? null
  const end = resumesAt ?? (before && before > now ? before : null)
  const until = end ?? now + QUOTA_WITHOUT_END_MS
  known[id].quota = { resumesAt: end, until }
  tellChange()
  clearTimeout(known[id].resumeTimer)
  const waitMs = Math.min(Math.max(until - now, 0) + 1000, CHECK_MS)
  known[id].resumeTimer = setTimeout(tellChange, waitMs).unref()
}

/** Records that a run has succeeded, so that nothing noticed before holds any more. */
export function recordRunOk(id: AgentId): void {
  const { quota, problem } = known[id]
  if (!quota && !problem) return
  known[id].quota = undefined
  known[id].problem = undefined
  tellChange()
}

/** Records why a run has failed if that keeps the agent from working, so that it isn't asked again before it is solved. */
export function recordFailure(id: AgentId, reason: FailureReason): void {
  if (reason.kind === 'quota') recordQuota(id, reason.resetsAt)
  if (reason.kind !== 'login' && reason.kind !== 'outdated') return
  const state = reason.kind === 'login' ? 'needs_login' : 'unsupported'
  known[id].problem = { state, noticedAt: Date.now(), version: known[id].probe?.version }
  tellChange()
}

/** Checks all agents soon after the start, and then every few hours. */
export function startAgentChecks(): void {
  const check = () => tellChange(true)
  setTimeout(check, FIRST_CHECK_MS).unref()
  setInterval(check, CHECK_MS).unref()
}

function tellChange(refresh = false): void {
  agentsWithHealth(refresh)
    .then((agents) => {
      const states = JSON.stringify(agents.map(({ id, state, resumesAt }) => [id, state, resumesAt]))
      if (states === lastTold) return
      lastTold = states
      agentsChanged.emit(agents)
    })
    .catch((error) => console.error('[agents] the check failed:', error))
}

async function checkAll(refresh: boolean): Promise<AgentHealth[]> {
  const agents = await detectAgents(refresh)
  if (refresh) for (const { id } of agents) known[id].problem = undefined
  await Promise.all(agents.filter((agent) => agent.path && (refresh || isDue(known[agent.id]))).map(probeOne))
  return agents.map(healthOf)
}

function isDue({ probe, problem }: Known): boolean {
  if (!probe) return true
  const age = Date.now() - probe.at
  const isUnclear = probe.why === 'broken' || (!probe.version && !probe.why)
  const mayBeSolved = problem !== undefined && Date.now() - problem.noticedAt > RECHECK_MS
  return age > CHECK_MS || (age > RECHECK_MS && (isUnclear || mayBeSolved))
}

async function probeOne({ id, path }: AgentInfo): Promise<void> {
  const begunAt = Date.now()
  const probe = await probeAgent(id, path!)
  known[id].probe = { ...probe, at: Date.now() }
  const { problem } = known[id]
  // What a run has noticed in the meantime is newer.
  if (!problem || problem.noticedAt > begunAt || !isSolved(problem, probe)) return
  known[id].problem = undefined
  tellChange()
}

/** If a program can't say whether somebody is signed in, only another run can find out. */
function isSolved({ state, noticedAt, version }: Problem, probe: AgentProbe): boolean {
  if (state === 'unsupported') return probe.version !== undefined && probe.version !== version
  return probe.isSignedIn ?? Date.now() - noticedAt > RECHECK_MS
}

function healthOf(agent: AgentInfo): AgentHealth {
  const { version, why } = (agent.found && known[agent.id].probe) || {}
  return {
    ...agent,
    ...conditionOf(agent.found, known[agent.id]),
    ...(version && { version }),
    ...(why && { why }),
  }
}

export function conditionOf(
  isFound: boolean,
  { probe, problem, quota }: Known,
  now = Date.now(),
): AgentCondition {
  if (!isFound) return { state: 'missing' }
  if (probe?.why) return { state: 'unsupported', why: probe.why }
  if (probe?.isSignedIn === false) return { state: 'needs_login' }
  if (problem) return { state: problem.state }
  if (!quota || quota.until <= now) return { state: 'ready' }
  return { state: 'quota', ...(quota.resumesAt && { resumesAt: quota.resumesAt }) }
}
