/*
 * Checks how the state of an agent follows from what its program says when probed and from what
 * runs have recorded. The first tests take the whole path, with programs that `tellAgent` can make
 * fail and with a faked clock where a limit or a recheck has to fall due. The tables at the end
 * call `conditionOf` and `parseQuotaText` directly with a fixed time. What is known about agents
 * is module state that outlasts a test, so the tests of the whole path begin with a refresh, which
 * drops recorded problems and probes again.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentFault, AgentProgram } from '../../../stand-ins/agents/told.ts'
import { agentsEnvironment, tellAgent } from '../../../stand-ins/testing.ts'
import type { AgentCondition, AgentId } from '../../shared/agent-profiles.ts'
import type { AgentHealth } from '../../shared/contract/bot-agents.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeProgram } from '../../testing/mac.ts'
import {
  agentReadyNow,
  agentsChanged,
  agentsWithHealth,
  anotherReadyAgent,
  conditionOf,
  recordFailure,
  recordQuota,
  recordRunOk,
} from './agent-health.ts'
import { detectAgents } from './find-agents.ts'
import { parseQuotaText } from './output/quota-text.ts'

useFreshHome()

const PROGRAMS: Record<AgentId, AgentProgram> = {
  claude: 'claude',
  gemini: 'agy',
  codex: 'codex',
  cursor: 'cursor-agent',
}
const MINUTE = 60_000

beforeEach(() => {
  for (const [name, value] of Object.entries(agentsEnvironment)) vi.stubEnv(name, value)
  // The returned function runs after each test, so a faked clock doesn't reach the next one.
  return () => vi.useRealTimers()
})

const states = (agents: AgentHealth[]) => Object.fromEntries(agents.map(({ id, state }) => [id, state]))

test('each agent is ready, signed out or broken, as its program says', async () => {
  expect(await agentsWithHealth(true)).toMatchObject([
    { id: 'claude', name: 'Claude Code', state: 'ready', version: '0.0.0' },
    { id: 'gemini', state: 'ready' },
    { id: 'codex', state: 'ready', version: '0.0.0' },
    { id: 'cursor', state: 'ready' },
  ])
  const all = async (fault: AgentFault) => {
    for (const program of Object.values(PROGRAMS)) tellAgent(program, { fault })
    return states(await agentsWithHealth(true))
  }
  // Only a run of Antigravity can find out that nobody is signed in.
  const signedOut = { claude: 'needs_login', codex: 'needs_login', cursor: 'needs_login', gemini: 'ready' }
  expect(await all('signed out')).toEqual(signedOut)
  const broken = { claude: 'unsupported', codex: 'unsupported', cursor: 'unsupported', gemini: 'unsupported' }
  expect(await all('broken')).toEqual(broken)
})

test('an agent that the user has removed is missing at once, and not only after the next check', async () => {
  const program = join(homedir(), 'codex')
  symlinkSync(join(agentsEnvironment.OMBREL_AGENTS, 'codex'), program)
  vi.stubEnv('OMBREL_AGENTS', homedir())
  expect(states(await agentsWithHealth(true))).toMatchObject({ claude: 'missing', codex: 'ready' })
  rmSync(program)
  // The probe of codex is still stored, but `conditionOf` looks at whether the program is found
  // before anything else.
  expect(states(await agentsWithHealth())).toMatchObject({ codex: 'missing' })
})

test('what runs notice holds until the limit has ended, a run succeeds or the user checks again', async () => {
  await agentsWithHealth(true)
  const told: string[] = []
  const stop = agentsChanged.on((agents) => told.push(agents.map(({ state }) => state[0]).join('')))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  const stateOf = async (id: AgentId) => (await agentsWithHealth()).find((agent) => agent.id === id)

  const end = Date.now() + 2 * 60 * MINUTE
  recordQuota('claude', end)
  // The agent says it once more, without the time.
  recordQuota('claude', null)
  // The second report has no time, but the earlier end still lies ahead and is kept. Otherwise the
  // limit would be believed for just one hour, and `resumesAt` would be missing.
  expect(await stateOf('claude')).toMatchObject({ state: 'quota', resumesAt: end })
  expect(await anotherReadyAgent('claude')).toBe('gemini')
  // `recordQuota` sets its timer one second past the end, here 7,201,000 ms ahead and below its
  // cap of six hours, so this step is just long enough to let it fire.
  await vi.advanceTimersByTimeAsync(2 * 60 * MINUTE + 1000)
  expect((await stateOf('claude'))?.state).toBe('ready')

  recordQuota('codex', null)
  expect((await stateOf('codex'))?.state).toBe('quota')
  recordRunOk('codex')
  expect((await stateOf('codex'))?.state).toBe('ready')

  recordFailure('gemini', { kind: 'login', hasExpired: false })
  recordFailure('cursor', { kind: 'outdated', needs: '' })
  expect(states(await agentsWithHealth())).toMatchObject({ gemini: 'needs_login', cursor: 'unsupported' })
  // A refresh drops recorded problems before it probes, so only what the programs say now counts.
  expect(states(await agentsWithHealth(true))).toMatchObject({ gemini: 'ready', cursor: 'ready' })
  stop()
  // The states in the order claude, gemini, codex, cursor. Each change is told once.
  expect(told).toEqual(expect.arrayContaining(['qrrr', 'rrrr', 'rrqr']))
  expect(told.every((line, index) => line !== told[index - 1])).toBe(true)
})

test('a user who has signed in is noticed before the next task', async () => {
  tellAgent('codex', { fault: 'signed out' })
  await agentsWithHealth(true)
  tellAgent('codex')
  // The probe is younger than the default of ten minutes, so the stored answer stands. A maximum
  // age of -1 makes even a probe from the same millisecond too old.
  expect((await agentReadyNow('codex')).state).toBe('needs_login')
  expect((await agentReadyNow('codex', -1)).state).toBe('ready')
})

test('who has signed in or updated an agent as told can use it a minute later', async () => {
  // With a model server of the user's own, Codex doesn't say whether somebody is signed in. Antigravity never does.
  mkdirSync(join(homedir(), '.codex'))
  writeFileSync(join(homedir(), '.codex/config.toml'), 'model_provider = "own"')
  await agentsWithHealth(true)
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const id of ['gemini', 'codex'] as const) recordFailure(id, { kind: 'login', hasExpired: false })
  recordFailure('cursor', { kind: 'outdated', needs: '' })
  const after = async (ms: number) => {
    // The steps add up to 54, 66 and 132 seconds after the problems were recorded, against a
    // recheck time of 60.
    vi.setSystemTime(Date.now() + ms)
    return states(await agentsWithHealth())
  }
  const signedOut = { gemini: 'needs_login', codex: 'needs_login' }
  expect(await after(0.9 * MINUTE)).toMatchObject({ ...signedOut, cursor: 'unsupported' })
  // For gemini and codex the new probe says nothing about the sign-in, so the elapsed minute alone
  // solves the problem. Cursor needs a version other than the one noted with its problem.
  expect(await after(0.2 * MINUTE)).toMatchObject({ gemini: 'ready', codex: 'ready', cursor: 'unsupported' })
  const agents = join(homedir(), 'agents')
  writeProgram(join(agents, 'cursor-agent'), 'echo 0.0.1')
  vi.stubEnv('OMBREL_AGENTS', agents)
  // This finds the new program but keeps the recorded problem, which `agentsWithHealth(true)`
  // would simply drop. Cursor has to recover through the ordinary check, once its probe from 66
  // seconds is over a minute old.
  await detectAgents(true)
  expect(await after(1.1 * MINUTE)).toMatchObject({ cursor: 'ready' })
})

const now = Date.parse('2026-10-28T12:00:00Z')
const noticed = (state: 'needs_login' | 'unsupported') => ({ state, noticedAt: now })

// The quota is looked at last, so being signed out hides it. It holds while `until` is later than
// now, so `now - 1` counts as over. A problem that a run has noticed outweighs a probe that says
// somebody is signed in.
test.each<[Parameters<typeof conditionOf>[1], AgentCondition]>([
  [
    { probe: { at: 0, isSignedIn: false }, quota: { until: now + 1, resumesAt: null } },
    { state: 'needs_login' },
  ],
  [{ quota: { until: now + 5, resumesAt: now + 5 } }, { state: 'quota', resumesAt: now + 5 }],
  [{ quota: { until: now + 5, resumesAt: null } }, { state: 'quota' }],
  [{ quota: { until: now - 1, resumesAt: now - 1 } }, { state: 'ready' }],
  [{ problem: noticed('needs_login') }, { state: 'needs_login' }],
  [{ probe: { at: 0, isSignedIn: true }, problem: noticed('unsupported') }, { state: 'unsupported' }],
  [{ probe: { at: 0, why: 'retired' } }, { state: 'unsupported', why: 'retired' }],
])('the most important reason is shown (case %#)', (known, condition) => {
  expect(conditionOf(true, known, now)).toEqual(condition)
  expect(conditionOf(false, known, now)).toEqual({ state: 'missing' })
})

// Undefined marks a text that reports no limit, and null a limit without a known end. At 12:00,
// 4:50pm is still to come that day, while 10:05am has passed and means the next day. In the same
// way, Jan 2 without a year falls in 2027.
test.each([
  ['all good', undefined],
  ['usage limit exceeded', null],
  ['API Error: 429 Too Many Requests', null],
  ['You’ve hit your usage limit. Resets in 2 hours', '2026-10-28T14:00:00Z'],
  ['Rate limit reached, try again in 15 minutes', '2026-10-28T12:15:00Z'],
  ['Usage limit reached · resets at 2026-10-28T14:00:00.000Z', '2026-10-28T14:00:00Z'],
  ["You've hit your session limit · resets 4:50pm", '2026-10-28T16:50:00Z'],
  ["You've hit your 5-hour limit · resets 10:05am (UTC)", '2026-10-29T10:05:00Z'],
  [
    'You’ve hit your usage limit. Visit https://a.example/usage or try again at 12:00 AM.',
    '2026-10-29T00:00:00Z',
  ],
  ['You’ve hit your usage limit. Or try again at Jan 4th, 2027 7:29 PM.', '2027-01-04T19:29:00Z'],
  ["You've hit your weekly limit · resets Jan 2, 9am (UTC)", '2027-01-02T09:00:00Z'],
  ["You've reached your org's monthly spend limit", null],
  ["You're out of extra usage · resets 4:50pm", '2026-10-28T16:50:00Z'],
  ["Your seat type doesn't include usage", null],
  ['Quota exceeded. It resets soon', null],
])('“%s” says when the agent can work again', (message, end) => {
  const resetsAt = typeof end === 'string' ? Date.parse(end) : null
  // The parser keeps the two cases apart: null is no limit, while `{ resetsAt: null }` is one that
  // `recordQuota` would hold for an hour.
  expect(parseQuotaText(message, now)).toEqual(end === undefined ? null : { resetsAt })
})
