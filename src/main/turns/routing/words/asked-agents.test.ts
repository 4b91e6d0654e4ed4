/*
 * Pins the steps from a typed message to the agents it asks. Naming is the widest test, asking is
 * narrower, and a plain request without a tag is narrower still. Misspelt names are corrected
 * inside the naming and asking checks, whereas the grouped and plain ones read the text as typed.
 */
import { expect, test } from 'vitest'
import { parseMentions } from './agent-mentions.ts'
import { fixNameTypos } from './agent-names.ts'
import { askedAgents, asksIn, bareAsk, namedAgents, plannerNeeded } from './asked-agents.ts'

// "clause" is one letter from "claude" and stays out only because it is listed as a real word.
// "cursor" needs an asking word before it or a reviewing word after it.
test.each([
  ['让 cluade 分析，antigrivaity 总结', 'claude gemini'],
  ['让克劳德看看', 'claude'],
  ['让claude/codex一起看看', 'claude codex'],
  ['ask cursor to fix the layout', 'cursor'],
  ['cursor review 一下', 'cursor'],
  ['写一篇《让 claude 帮你写代码》的文章', ''],
  ['summarize https://github.com/openai/codex', ''],
  ['move the cursor to the end of the line', ''],
  ['cc Anna on the mail', ''],
  ['add a clause to the contract', ''],
])('"%s" names %s', (text, agents) => {
  expect(namedAgents(text).join(' ')).toBe(agents)
})

// Names linked by a joiner form one group, and the words before its first name decide for all of
// them: "the claude and codex pricing" asks neither. A tag doesn't settle it either, since "don't
// ask" or "what" before it, or 刚才 after it, still rules the agent out.
test.each([
  ['ask claude to analyse INTC and antigrivaity to summary', 'claude gemini'],
  ['让 claude 和 codex 一起分析这个仓库', 'claude codex'],
  ['让 claude 和 cursor 一起分析这个仓库', 'claude cursor'],
  ['claude 做前端，codex 做后端', 'claude codex'],
  ['claude 把登录页改成新设计，完了 codex 审一下', 'claude codex'],
  ['Could claude look into why the build is failing?', 'claude'],
  ['帮我问问 claude 这个报错怎么修', 'claude'],
  ["hey claude, what's wrong with this function?", 'claude'],
  ['Pass it on to Claude', 'claude'],
  ['给 codex 做吧', 'codex'],
  ['这个交给 codex', 'codex'],
  ['让 codex 看看 claude 刚才的结果', 'codex'],
  ['@codex 看看 @claude 刚才的结果', 'codex'],
  ['别让 claude 改，让 codex 改这个函数', 'codex'],
  ["don't ask @claude, ask @codex why it is slow", 'codex'],
  ['@cursor review what @claude just changed', 'cursor'],
  ['I want both claude and codex to estimate how long this takes', 'claude codex'],
  // These agents are only talked about.
  ['@claude 帮我写一封给 antigravity 团队的感谢信', 'claude'],
  ['我觉得 codex 比 claude 好用', ''],
  ['claude 说的对吗', ''],
  ['claude 对吗', ''],
  ['claude 的回答挺好', ''],
  ['compare the claude and codex pricing', ''],
  ['Is Claude Code better than Codex for refactoring?', ''],
  ['is claude right about this?', ''],
  ["is codex's answer correct?", ''],
  ['what claude said is wrong', ''],
  ['我在用 codex 写东西', ''],
  ['我刚让 claude 查了 INTC，你再帮我看看 AMD', ''],
  ['昨天 claude 帮我写的那个脚本跑通了', ''],
  ['move the cursor to the end of the line', ''],
  ['cc 我一下', ''],
])('"%s" asks %s', (text, agents) => {
  expect(askedAgents(text).join(' ')).toBe(agents)
})

// A plus marks an agent asked together with others. Commas and 和 join tags into one group, but "
// write the tests and " is more than a joiner, so each agent there stands alone.
test.each([
  ['@claude，@codex 和 @agy 都看看', 'claude+ codex+ gemini+'],
  ['@claude write the tests and @codex update the docs', 'claude codex'],
  ['@claude 写登录页，@codex 审', 'claude codex'],
])('"%s" asks these agents together, or each for itself: %s', (text, expected) => {
  const asks = asksIn(text).map(({ id, isAlone }) => id + (isAlone ? '' : '+'))
  expect(asks.join(' ')).toBe(expected)
})

// "claude update broke my setup" opens with the name, which is enough for the wider check. Here an
// asking word must also stand before the name or a word like 帮我 after it, so the result is null.
test.each([
  ['让 claude 用一句话告诉我 HN 首页第一条', 'claude'],
  ['claude 帮我看看这段代码', 'claude'],
  ['用 codex 查一下这个包的最新版本', 'codex'],
  ['ask gemini to summarize the thread', 'gemini'],
  ['claude 的回答挺好的，你觉得呢', null],
  ['claude update broke my setup', null],
  ['我在用 codex 写东西，问你个别的事', null],
  ['我刚让 claude 查了 INTC，你再帮我看看 AMD', null],
])('"%s" plainly asks %s', (text, agent) => {
  expect(bareAsk(text)).toBe(agent)
})

test('a model is asked only when it is open who does what', () => {
  // The tags have to come from the same text, because a named agent missing from them is what
  // calls for the model.
  const needsIt = (text: string) => plannerNeeded(text, parseMentions(text).agents)
  // The last one asks nobody to work, yet it names an agent without a tag, and that alone leaves
  // the matter open.
  const open = [
    '@claude 分析 INTC，antigravity 总结',
    '@claude @codex 看看',
    '让 claude 看看',
    '我在用 codex 写东西',
  ]
  const plain = [
    '@claude 分析 INTC',
    'add a clause',
    'move the cursor to the end of the line',
    '今天天气怎么样',
  ]
  expect(open.filter((text) => !needsIt(text))).toEqual([])
  expect(plain.filter(needsIt)).toEqual([])
})

// "calude" is corrected although "claude" allows a distance of only one, so two swapped neighbours
// have to count as a single edit. Names inside paths and addresses keep their spelling, since a
// slash or "@" touches them.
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
