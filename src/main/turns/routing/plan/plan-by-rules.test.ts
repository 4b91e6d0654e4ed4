import { expect, test } from 'vitest'
import { planByRules } from './plan-by-rules.ts'
import type { TeamPlan } from './plan-shape.ts'

const inShort = (plan: TeamPlan | null) =>
  plan &&
  `${plan.mode}: ${plan.steps.map(({ agent, task, after }) => `${agent}${after.join('')} ${task}`).join(' | ')}`

test.each([
  ['让 @claude 写代码，让 @codex review', 'claude', 'codex', '写代码'],
  ['让 @claude 写代码，@codex review', 'claude', 'codex', '写代码'],
  ['@claude 写登录页，@codex 审', 'claude', 'codex', '写登录页'],
  [
    '让 @claude 给 src/math.js 加一个 pow(a, b) 函数，@antigravity 审一下',
    'claude',
    'gemini',
    '给 src/math.js 加一个 pow(a, b) 函数',
  ],
  ['@claude 把登录页改成新设计，完了 @codex 审一下', 'claude', 'codex', '把登录页改成新设计'],
  [
    '@claude implement the retry logic and have @codex review it',
    'claude',
    'codex',
    'implement the retry logic',
  ],
  ['让 @claude 写完再让 @codex 审', 'claude', 'codex', '写完'],
  ['让 claude 写代码，codex review', 'claude', 'codex', '写代码'],
  ['claude 把登录页改成新设计，完了 codex 审一下', 'claude', 'codex', '把登录页改成新设计'],
])('one writes and another reviews: "%s"', (text, writer, reviewer, task) => {
  const plan = planByRules(text, { hasRecentRun: false })!
  expect(plan.mode).toBe('review')
  expect(plan.steps.map(({ agent }) => agent)).toEqual([writer, reviewer])
  expect(plan.steps[0]!.task).toBe(task)
})

test.each([
  ['@claude 做前端，@codex 做后端，然后一起测', 'split: claude 做前端 | codex 做后端，然后一起测'],
  [
    '@claude write the tests and @codex update the docs',
    'split: claude write the tests | codex update the docs',
  ],
  [
    '@claude add logging and metrics, @codex fix the tests',
    'split: claude add logging and metrics | codex fix the tests',
  ],
  ['@claude 修 bug，然后 @codex 写测试', 'split: claude 修 bug | codex 写测试'],
  ['让 @claude 分析一下 INTC，然后让 @antigravity 总结', 'chain: claude 分析一下 INTC | geminia 总结'],
  [
    '让 @claude 查 INTC，@codex 查 AMD，然后 @antigravity 对比一下两家',
    'chain: claude 查 INTC | codex 查 AMD | geminiab 对比一下两家',
  ],
  ['先让 @claude 调研，再让 @antigravity 写成邮件', 'chain: claude 调研 | geminia 写成邮件'],
  ['claude 做前端，codex 做后端', 'split: claude 做前端 | codex 做后端'],
  [
    '让 claude 查 INTC，codex 查 AMD，然后 antigravity 对比一下两家',
    'chain: claude 查 INTC | codex 查 AMD | geminiab 对比一下两家',
  ],
  [
    '让 claude 给 README 加一段介绍，antigravity 给 hello.py 加 docstring',
    'split: claude 给 README 加一段介绍 | gemini 给 hello.py 加 docstring',
  ],
])('divides "%s"', (text, plan) => {
  expect(inShort(planByRules(text, { hasRecentRun: false }))).toBe(plan)
})

test.each([
  ['@claude @codex 分析一下这个方案', 'together claude codex'],
  ['让 @claude 和 @codex 审一下这个 PR', 'together claude codex'],
  ['@claude @codex 审一下这个 PR', 'together claude codex'],
  ['have @claude and @codex both review the diff', 'together claude codex'],
  ['让 @claude 和 @codex 一起检查之前的代码', 'together claude codex'],
  ['@claude @codex @agy @cursor go', 'together claude codex gemini'],
  ['让 @codex 看看 @claude 刚才的结果', 'second_opinion codex'],
  ['@codex 看看 @claude 刚才的结果', 'second_opinion codex'],
  ['@codex review what @claude did above', 'second_opinion codex'],
  ['@antigravity 你看claude 说的对吗', 'second_opinion gemini'],
  ['@codex 觉得 @claude 的结论靠谱吗', 'second_opinion codex'],
  ["@codex is @claude's answer right?", 'second_opinion codex'],
  ['@cursor review 一下吧', 'single cursor'],
  ['@cursor review 一下吧', 'second_opinion cursor', true],
  ['@codex 审一下', 'second_opinion codex', true],
  ['@codex is that right?', 'second_opinion codex', true],
  ['@codex do you agree?', 'second_opinion codex', true],
  ['codex 审一下', 'second_opinion codex', true],
  ['让 codex 看看 claude 刚才的结果', 'second_opinion codex'],
  ['@codex is that right?', 'single codex'],
  ['@codex what do you think about the weather?', 'single codex', true],
  ['@codex review https://git.example/pull/7', 'single codex', true],
  [`@codex check it${' '.repeat(50_000)}now`, 'single codex', true],
  ['让 @codex 看看今天的新闻', 'single codex', true],
  ['@antigravity 把 @claude 上面的分析翻译成英文', 'single gemini', true],
  ['move the cursor and review the layout', '', true],
  ['@claude 看一下', 'single claude'],
  ["don't ask @claude, ask @codex why it is slow", 'single codex'],
  ['compare the claude and codex pricing', ''],
  ['claude 和 codex 哪个便宜', ''],
  ['claude 比 codex 好用吗', ''],
  ['claude 说的对吗', '', true],
  ['我刚让 claude 查了 INTC，你再帮我看看 AMD', '', true],
  ['让 claude 和 codex 一起分析这份合同', 'together claude codex'],
  ['让 claude 和 codex 分析这份合同', 'together claude codex'],
  ['claude 和 codex 一起看看这个 PR', 'together claude codex'],
  ['claude and antigravity both look at this', 'together claude gemini'],
  ['ask codex to list the config diff', 'single codex'],
  ['刚才的会议说了什么', '', true],
])('plans "%s" as "%s"', (text, expected, hasRecentRun = false) => {
  const plan = planByRules(text, { hasRecentRun })
  expect(plan ? [plan.mode, ...plan.steps.map(({ agent }) => agent)].join(' ') : '').toBe(expected)
})
