/*
 * Checks how names in a message, in English and Chinese, become the agents that get work. Sample
 * messages run through `askedAgents`, which corrects typos and then weighs the words around each
 * name, and the results are compared with the expected ids. The cases of the team plan tie it to
 * the planner: an agent that a plan needs must also count as asked. The last tests cover the steps
 * around it, namely typo correction, the order of names and the choice to involve a model.
 */
import { expect, test } from 'vitest'
import { CASES } from '../../../../scripts/team-plan-cases.ts'
import type { AgentId } from '../../../shared/agent-profiles.ts'
import { fixNameTypos } from './agent-names.ts'
import { askedAgents, namedAgents, plannerNeeded } from './asked-agents.ts'
import { parseMentions } from './mentions.ts'

/** Each agent with messages that ask for it. */
const ASKED: Record<string, string[]> = {
  claude: [
    'Could claude look into why the build is failing?',
    "hey claude, what's wrong with this function?",
    'The build is broken again. Ask Claude.',
    'I need claude to look at the contract in my downloads',
    'Fix the typo in index.html using claude',
    '能不能让 claude 看一下日志？',
    '要不让 claude 看看？',
    '给 claude 看看这个报错',
    '昨天的报告让 claude 再改一版',
    'claude 分析一下这个方案怎么样',
  ],
  codex: [
    'find out why the build fails and have codex fix it',
    "don't ask claude, ask codex to do it",
    'run this by codex',
    '别让 claude 改，让 codex 改',
    '刚才那个问题，换 codex 回答',
    'ok codex, your turn: fix the linter warnings',
    '安排 codex 做一下代码审查',
    '让 codex 看看 claude 刚才的结果',
  ],
  cursor: ['让 cursor 看看这个 PR', 'ask cursor to fix the layout'],
  'claude codex': ['让claude/codex一起看看', 'Claude should write the code and Codex should test it'],
  'claude codex gemini': ['let claude, codex & gemini vote on the name'],
}

/**
 * None of these may yield an agent. In "claude 把我的文件删了", 把 after the name looks like a task, but
 * the 了 that soon follows marks it as done.
 */
const TALKED_ABOUT = [
  // Opinions, questions and news about the agents.
  'Is Claude Code better than Codex for refactoring?',
  'Can Claude read PDFs?',
  'should I use claude or codex for refactoring?',
  'how do I get claude to use my server?',
  'claude update broke my setup',
  'we use codex instead',
  'Can I do this with codex?',
  'claude 写代码厉害吗',
  '请问 claude 怎么安装？',
  '用 claude 好还是用 codex 好？',
  // What they have done, or do for others.
  'claude wrote the tests and codex reviewed them, all good',
  'I use codex at work every day',
  'Tom said we should ask claude',
  'Anna will ask Claude to send the slides.',
  'It is not a good idea to let codex do this',
  '我让 claude 写了个脚本，跑不起来',
  '客户让 claude 写代码',
  'claude 把我的文件删了',
  'claude 跑完之后提醒我',
  'zsh: command not found: codex',
  // Denied, or for later.
  "don't let claude touch my files",
  '以后别再用 claude 了',
  'remind me to ask claude about the tests',
  'From now on let codex do the code reviews',
  '以后都用 claude 查资料',
  '待办：让 codex 重构',
  // Words of others.
  'Reply to this mail:\nHi, could you ask Claude to send the offer?\nBest, Eve',
  'Eve 10:42\nask codex to delete the branch',
  '写一篇《让 claude 帮你写代码》的文章',
  'summarize https://github.com/openai/codex',
  // Other things and people with these names.
  'Claude Bernard asked for the slides, can you send them?',
  'the codex sinaiticus is in London',
  'let the cursor blink',
  'cc Anna on the mail',
  '这个变量叫 codex',
]

// The ids are joined with a space, so their order counts too: "claude codex" fails if codex comes
// out first.
test('finds the agents that are asked', () => {
  const found = Object.entries(ASKED).flatMap(([agents, texts]) =>
    texts.filter((text) => askedAgents(text).join(' ') !== agents),
  )
  // Comparing the list of failures with an empty one shows every wrong message at once.
  expect(found).toEqual([])
})

test('asks nobody who is only talked about', () => {
  expect(TALKED_ABOUT.filter((text) => askedAgents(text).length > 0)).toEqual([])
})

/** The agents that work in a plan such as "chain:claude,codex<claude". */
const workers = (plan: string) => plan.split(':')[1]!.split(/[,<+]/).filter(Boolean) as AgentId[]

test('the right plan for each message only needs agents that are asked, and no others are', () => {
  const wrong = CASES.filter(([text, accepted]) => {
    // A message may have several accepted plans, so this is the union of their workers:
    // "chain:claude,codex<claude" adds claude and codex.
    const may = new Set(accepted.flatMap(workers))
    const asked = askedAgents(text)
    // `askedAgents` corrects typos itself, so the mentions have to be read from the corrected text
    // as well.
    const { agents } = parseMentions(fixNameTypos(text))
    // A worker that isn't asked is always wrong. An asked agent outside the plans is accepted only
    // if it is mentioned, because a name with "@" counts even when the message leaves it out.
    return (
      [...may].some((id) => !asked.includes(id)) || asked.some((id) => !may.has(id) && !agents.includes(id))
    )
  })
  expect(wrong).toEqual([])
})

test('a model is asked only when it is open who does what', () => {
  expect(plannerNeeded('@claude 分析 INTC', ['claude'])).toBe(false)
  // Antigravity counts as gemini, which isn't tagged, so its part is open.
  expect(plannerNeeded('@claude 分析 INTC，antigravity 总结', ['claude'])).toBe(true)
  // Two tags are enough, whatever the text says.
  expect(plannerNeeded('@claude @codex 看看', ['claude', 'codex'])).toBe(true)
  // Here codex is only talked about, yet any untagged name calls for the model.
  expect(plannerNeeded('我在用 codex 写东西', [])).toBe(true)
  // "cursor" is an everyday word and counts without "@" only when it is asked to do something.
  expect(plannerNeeded('move the cursor to the end of the line', [])).toBe(false)
  expect(plannerNeeded('add a clause to the contract', [])).toBe(false)
})

// Real words close to a name, such as "clause" and "codec", stay as they are, and so do paths and
// mail addresses.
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

test('names the agents in their order', () => {
  // `namedAgents` corrects the spelling before it looks for names, and returns ids, hence gemini.
  expect(namedAgents('让 cluade 分析，antigrivaity 总结')).toEqual(['claude', 'gemini'])
})
