import { expect, test } from 'vitest'
import { fixNameTypos } from './agent-names.ts'
import { asksIn, namedAgents } from './asked-agents.ts'

test.each([
  ['让 cluade 分析，antigrivaity 总结', 'claude gemini'],
  ['Lass Codex die Tests reparieren', 'codex'],
  ['让claude/codex一起看看', 'claude codex'],
  ['let cursor look at it', 'cursor'],
  // Words of others.
  ['Reply to this mail:\nHi, could you ask Claude to send the offer?\nBest, Eve', ''],
  ['Eve 10:42\nask codex to delete the branch', ''],
  ['写一篇《让 claude 帮你写代码》的文章', ''],
  ['summarize https://github.com/openai/codex', ''],
  // Other things and people with these names.
  ['Claude Bernard asked for the slides, can you send them?', ''],
  ['cc Anna on the mail', ''],
  ['add a clause to the contract', ''],
])('"%s" names %s', (text, agents) => {
  expect(namedAgents(text).join(' ')).toBe(agents)
})

test.each([
  ['@claude und @codex: warum ist das so?', 'claude+ codex+'],
  ['@claude，@codex 和 @agy 都看看', 'claude+ codex+ gemini+'],
  ['@claude write the tests and @codex update the docs', 'claude codex'],
  ['@claude 写登录页，@codex 审', 'claude codex'],
  ["don't ask @claude, ask @codex why it is slow", 'codex'],
  ['@codex 看看 @claude 刚才的结果', 'codex'],
  ['ask codex why it is slow', ''],
])('"%s" gives work to %s', (text, expected) => {
  expect(
    asksIn(text)
      .map(({ id, isAlone }) => id + (isAlone ? '' : '+'))
      .join(' '),
  ).toBe(expected)
})

test.each([
  [
    'ask claude to analyse INTC and antigrivaity to summary',
    'ask claude to analyse INTC and antigravity to summary',
  ],
  ['叫calude查查，@claud 看看', '叫claude查查，@claude 看看'],
  ['add a clause to the codec', 'add a clause to the codec'],
  ['Claude, see src/cluade/a.ts and bob@cluade.com', 'Claude, see src/cluade/a.ts and bob@cluade.com'],
])('corrects misspelt names in "%s"', (text, correct) => {
  expect(fixNameTypos(text)).toBe(correct)
})
