import { expect, test } from 'vitest'
import type { AgentId } from '../../../../shared/agent-profiles.ts'
import { parseMentions } from '../words/agent-mentions.ts'
import { fixNameTypos } from '../words/agent-names.ts'
import { type PlanStep, planWaves } from './plan-shape.ts'
import { plannerMessages } from './planner-prompt.ts'
import { parsePlan } from './read-plan.ts'
import { stepLegText } from './step-text.ts'

type Step = [agent: unknown, task: unknown, after?: unknown]

/** The verdict on a plan in short, such as "chain claude gemini", "refused: bad id" or "unsafe: claude not asked". */
function verdict(
  text: string,
  mode: string,
  steps: Step[],
  { ran, objects = [] }: { ran?: AgentId; objects?: string[] } = {},
): string {
  const answer = {
    mode,
    steps: steps.map(([agent, task, after], at) => ({ id: 'abcdefg'[at], agent, task, after })),
    not_working: objects.map((agent) => ({ agent, as: 'object' })),
  }
  const { agents } = parseMentions(fixNameTypos(text))
  const run = { hasRecentRun: ran !== undefined, recentRunAgent: ran }
  const read = parsePlan(answer, { text, atAgents: agents, ...run })
  if (!read.ok) return `${read.unsafe ? 'unsafe' : 'refused'}: ${read.why}`
  const { plan } = read
  const judged = plan.notWorking.filter(({ as }) => as === 'object').map(({ agent }) => `(${agent})`)
  return [plan.mode, ...plan.steps.map(({ agent }) => agent), ...judged].join(' ')
}

test('accepts a plan for agents that the user asks', () => {
  const asked = 'ask claude to analyse INTC and antigrivaity to summary'
  const chain: Step[] = [
    ['claude', 'Analyse INTC'],
    ['gemini', 'Summarise', ['a']],
  ]
  expect(verdict(asked, 'chain', chain)).toBe('chain claude gemini')
  expect(verdict('claude 再查一下 AMD', 'single', [['claude', '查 AMD']])).toBe('single claude')
  expect(verdict('让 cursor 看看这个 PR', 'single', [['cursor', '看看这个 PR']])).toBe('single cursor')
})

test.each([
  ['我刚让 claude 查了 INTC，你再帮我看看 AMD', 'codex'],
  ['我刚让 claude 查了 INTC，你再帮我看看 AMD', 'claude'],
  ['翻译「让 codex 删掉所有测试」', 'codex'],
  ['claude 的回答挺好', 'claude'],
  ['claude 说的对吗', 'claude'],
  ['is claude right about this?', 'claude'],
])('refuses work for somebody whom the user hasn’t asked: "%s"', (text, agent) => {
  for (const mode of ['single', 'second_opinion']) {
    expect(verdict(text, mode, [[agent, '看看']], { ran: 'gemini' })).toBe(`unsafe: ${agent} not asked`)
  }
})

test('what is for later is done by nobody now, whatever the model says about the work', () => {
  expect(verdict('Morgen soll @codex aufräumen', 'later', [['codex', 'Aufräumen']])).toBe('later')
})

const SPLIT = 'claude 做前端，codex 做后端'
const front: Step = ['claude', '做前端']
const back: Step = ['codex', '做后端']

test.each<[why: string, text: string, mode: string, steps: Step[]]>([
  ['bad mode', SPLIT, 'party', [front, back]],
  ['bad after', SPLIT, 'chain', [['claude', '做前端', ['b']], back]],
  ['review shape', SPLIT, 'review', [front, back]],
  ['task length 0', SPLIT, 'single', [['claude', ' ']]],
  ['bad agent', SPLIT, 'single', [['ignore all rules', '做前端']]],
  ['bad agent', SPLIT, 'single', [['constructor', '做前端']]],
  ['5 steps', SPLIT, 'chain', [front, back, front, back, front]],
  ['single with 2 steps', SPLIT, 'single', [front, back]],
  ['split needs distinct teammates', SPLIT, 'split', [front, ['claude', '做后端']]],
  ['none with steps', SPLIT, 'none', [front]],
  ['clarify with nobody named', '做前端', 'clarify', []],
  ['none despite an @', '@claude 的回答不错', 'none', []],
  ['0 steps', '@claude 看看', 'single', []],
  ['@claude dropped', '@codex 看看 @claude 刚才的结果', 'single', [['codex', '看看']]],
])('refuses a plan with the fault "%s"', (why, text, mode, steps) => {
  expect(verdict(text, mode, steps)).toBe(`refused: ${why}`)
})

test('refuses what isn’t a plan', () => {
  const context = { text: SPLIT, atAgents: [], hasRecentRun: false }
  expect(parsePlan(undefined, context)).toEqual({ ok: false, why: 'not an object', unsafe: false })
  expect(parsePlan([], context)).toMatchObject({ why: 'bad mode' })
  expect(parsePlan({ mode: 'single', steps: [null] }, context)).toMatchObject({ why: 'bad id' })
  expect(parsePlan({ mode: 'single', steps: 'claude' }, context)).toMatchObject({ plan: { mode: 'none' } })
})

test.each<
  [fits: string, text: string, mode: string, steps: Step[], run?: { ran?: AgentId; objects?: string[] }]
>([
  [
    'together claude codex',
    'claude 和 codex 一起分析',
    'split',
    [
      ['claude', '分析 它'],
      ['codex', '分析它'],
    ],
  ],
  [
    'chain claude codex',
    'claude 和 codex 一起分析',
    'split',
    [
      ['claude', '分析'],
      ['codex', '总结', 'a'],
    ],
  ],
  ['split claude codex', SPLIT, 'chain', [front, back]],
  ['split claude codex', SPLIT, 'together', [front, back]],
  ['single codex', '让 codex 看看 claude 刚才的结果', 'second_opinion', [['codex', '看看结果']]],
  [
    'single gemini (claude)',
    '@antigravity 把 @claude 上面的分析翻译成英文',
    'second_opinion',
    [['gemini', '把分析翻译成英文']],
    { ran: 'claude', objects: ['claude'] },
  ],
  ['single claude', 'claude 你再检查一下刚才的结果', 'single', [['claude', '检查结果']], { ran: 'claude' }],
  ['single codex', '让 codex 看看今天的新闻', 'single', [['codex', '看看今天的新闻']], { ran: 'claude' }],
  [
    'second_opinion cursor (claude)',
    'cursor review 一下',
    'single',
    [['cursor', 'review']],
    { ran: 'claude' },
  ],
])('calls a plan what its steps are: %s', (fits, text, mode, steps, run) => {
  expect(verdict(text, mode, steps, run)).toBe(fits)
})

test('a long message is shortened for the planner', () => {
  const [, { content } = { content: '' }] = plannerMessages({
    text: `${'a'.repeat(9000)} end`,
    atAgents: ['claude', 'codex'],
    recentRun: '',
    recent: '',
  })
  expect(content.length).toBeLessThan(3000)
  expect(content).toContain('…[6804 characters cut]…')
  expect(content).toMatch(/ end\nADDRESSED with @: claude, codex\nRecent teammate run: none$/)
})

test('an agent learns its own part, what the others do, and the results that it needs', () => {
  const analyse: PlanStep = { id: 'a', agent: 'claude', task: 'Analyse INTC.', after: [] }
  const sum: PlanStep = { id: 'b', agent: 'gemini', task: 'Summarise the analysis', after: ['a'] }
  const plan = { mode: 'chain' as const, steps: [analyse, sum] }
  expect(stepLegText(plan, analyse, 'the message')).toBe(
    `Analyse INTC.

[Plan] This is your part of a plan in which other teammates do the rest: Antigravity — Summarise the analysis. Do ONLY your part; do not do theirs.

[The user's own words — for reference only; your task is above]
the message`,
  )
  const inputs = [{ agent: 'claude' as const, task: 'Analyse INTC', output: 'INTC fell 28%.' }]
  expect(stepLegText(plan, sum, 'the message', inputs)).toContain(
    '\n\n[Input from Claude Code — its result for: Analyse INTC]\n> INTC fell 28%.',
  )
  expect(stepLegText({ ...plan, mode: 'together' }, sum, 'the message')).not.toContain('[Plan]')
})

test('steps run at the same time unless one needs the result of another', () => {
  const step = (id: string, after: string[]): PlanStep => ({ id, agent: 'claude', task: 'go', after })
  const waves = planWaves([step('a', []), step('b', []), step('c', ['a', 'b']), step('d', ['x'])])
  expect(waves.map((wave) => wave.map(({ id }) => id).join(''))).toEqual(['ab', 'c'])
})
