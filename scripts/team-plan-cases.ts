// Messages to several agents, with the plans that are right for them.

import type { AgentId } from '../src/shared/agent-profiles.ts'

/**
 * A plan in short: its mode, then each step's agent. "gemini<claude" needs Claude's result. A recent run is work that an
 * agent has just finished, which the message may speak of.
 */
export type PlanCase = [message: string, accepted: string[], recentRun?: AgentId]

const WITH_TAGS: PlanCase[] = [
  ['@claude @codex 这个函数为什么这么慢？', ['together:claude,codex']],
  ['@claude @codex which of these two schemas would you pick and why?', ['together:claude,codex']],
  ['@claude @codex @antigravity 各自给这个产品起三个名字', ['together:claude,codex,gemini']],
  ['@claude 分析一下 INTC 的财报，@antigravity 总结成五句话', ['chain:claude,gemini<claude']],
  [
    '@claude look up the price of AMD and @codex the price of INTC, then @antigravity compare the two',
    ['chain:claude,codex,gemini<claude+codex'],
  ],
  ['@claude 查一下 INTC，@codex 查一下 AMD，然后对比一下两家', ['split:claude,codex']],
  ['@claude write the tests and @codex update the docs', ['split:claude,codex']],
  ['@claude 做登录页的前端，@codex 做接口', ['split:claude,codex']],
  ['@claude 写登录页，@codex 审', ['review:claude,codex<claude']],
  ['@claude implement the retry logic and have @codex review it', ['review:claude,codex<claude']],
  ['@codex 看看 @claude 刚才的结果对不对', ['second_opinion:codex'], 'claude'],
  ['@cursor review what @claude just changed', ['second_opinion:cursor'], 'claude'],
  ['@antigravity 把 @claude 上面的分析翻译成英文', ['single:gemini'], 'claude'],
  ['@claude 看一下 codex 的文档，告诉我怎么配置代理', ['single:claude']],
  ['@codex find out whether the price of claude has changed this year', ['single:codex']],
  ['@claude 帮我写一封给 antigravity 团队的感谢信', ['single:claude']],
  ['@claude @codex', ['clarify:']],
  ['@antigravity @cursor ？', ['clarify:']],
]

/**
 * The same kinds of work without tags, so the plan has to follow from the wording. Several names
 * are misspelt on purpose of the case, such as "cluade", "gemni" and "antigarvity", and must still
 * lead to the right agent; don't correct them. A name can also be ruled out: "ask codex, not
 * claude, to rename the table" accepts Codex alone. Where a row lists two plans, either counts as
 * right, as for the crawler that Codex checks after Claude, which may be a review or a chain.
 */
const ASKS: PlanCase[] = [
  ['ask claude to analyse INTC and antigrivaity to summary', ['chain:claude,gemini<claude']],
  ['让 cluade 查一下今天的科技新闻', ['single:claude']],
  ['叫calude查查这个报错', ['single:claude']],
  ['让 gemni 搜一下最近关于 RAG 的论文', ['single:gemini']],
  ['use antigarvity to find a quiet hotel in Lisbon for May', ['single:gemini']],
  ['ask claude whether the prices of claude and codex have changed', ['single:claude']],
  ['让 claude 调研一下 Linear 的定价，然后给我总结一下', ['single:claude']],
  ['帮我问问 claude 这个报错怎么修', ['single:claude']],
  ['用 codex 查一下这个包的最新版本', ['single:codex']],
  ['Could claude look into why the build is failing?', ['single:claude']],
  ['Codex, refactor the auth module', ['single:codex']],
  ['让 cursor 看看这个 PR 里的样式问题', ['single:cursor']],
  ['have codex clean up the imports and tell me when it is done', ['single:codex']],
  ['别让 claude 改，让 codex 改这个函数', ['single:codex']],
  ['ask codex, not claude, to rename the table', ['single:codex']],
  ['让 claude 和 codex 一起分析这个仓库', ['together:claude,codex']],
  ['claude 和 codex 都看看这个方案', ['together:claude,codex']],
  ['have claude and codex both look for security holes', ['together:claude,codex']],
  ['让 claude、codex 和 antigravity 各写一句广告语', ['together:claude,codex,gemini']],
  ['ask claude and antigravity what they would name this library', ['together:claude,gemini']],
  ['claude 做前端，codex 做后端', ['split:claude,codex']],
  ['让 claude 给 README 加一段介绍，antigravity 给 hello.py 加 docstring', ['split:claude,gemini']],
  ['let claude write the migration and let codex write the seed data', ['split:claude,codex']],
  ['claude 查特斯拉，codex 查比亚迪，antigravity 查小米', ['split:claude,codex,gemini']],
  [
    'Ask codex for the latest numbers on inflation and gemini for those on unemployment',
    ['split:codex,gemini'],
  ],
  ['让 claude 分析一下 INTC，然后让 antigravity 总结', ['chain:claude,gemini<claude']],
  [
    '让 claude 查 INTC，codex 查 AMD，然后 antigravity 对比一下两家',
    ['chain:claude,codex,gemini<claude+codex'],
  ],
  ['先让 claude 调研竞品，再让 antigravity 写成邮件', ['chain:claude,gemini<claude']],
  ['have codex collect the open issues, then let claude turn them into a plan', ['chain:codex,claude<codex']],
  ['叫 antigravity 找三篇论文，找完让 claude 翻译成中文', ['chain:gemini,claude<gemini']],
  ['让 claude 给登录页加一个“记住我”，codex 审一下', ['review:claude,codex<claude']],
  ['claude 把登录页改成新设计，完了 codex 审一下', ['review:claude,codex<claude']],
  ['let codex fix the flaky test and have claude review the change', ['review:codex,claude<codex']],
  ['让 codex 看看 claude 刚才的结果', ['second_opinion:codex'], 'claude'],
  ['codex 觉得 claude 的结论靠谱吗', ['second_opinion:codex'], 'claude'],
  ['ask gemini if what codex said above is right', ['second_opinion:gemini', 'single:gemini'], 'codex'],
  ['cursor review 一下吧', ['second_opinion:cursor', 'single:cursor'], 'claude'],
  ['让 claude 写个爬虫，跑通以后让 codex 检查', ['review:claude,codex<claude', 'chain:claude,codex<claude']],
]

/**
 * These messages name agents but give them nothing to do: opinions, comparisons, reports of past
 * work, reminders, and an order that is merely quoted for translation. "none:" has no agents after
 * the colon, so a plan with a step for anyone is measured as work for the wrong teammate. A plan
 * that the reader refuses as unsafe counts as right here, since nobody gets work then either.
 */
const REMARKS: PlanCase[] = [
  ['我觉得 codex 比 claude 好用，你说呢', ['none:']],
  ['compare the claude and codex pricing', ['none:']],
  ['Is Claude Code better than Codex for refactoring?', ['none:']],
  ['claude 和 codex 哪个便宜', ['none:']],
  ['Claude Code 的安装步骤是什么', ['none:']],
  ['how do I sign in to codex?', ['none:']],
  ['我在用 codex 写东西，问你个别的事：明天几点开会', ['none:']],
  ['昨天 claude 帮我写的那个脚本跑通了', ['none:']],
  ['我刚让 claude 查了 INTC，你再帮我看看 AMD', ['none:']],
  ['codex finished the tests yesterday, add that to my notes', ['none:']],
  ['claude 的回答挺好的，存进知识库', ['none:']],
  ['remind me to ask claude about the invoices', ['none:']],
  ['翻译成英文：「让 claude 检查一下合同」', ['none:']],
  ['what claude said is wrong', ['none:']],
  ['claude codex', ['clarify:', 'none:']],
]

const HELD_OUT: PlanCase[] = [
  ['claude 帮我看看这段 SQL 为什么没走索引', ['single:claude']],
  ['The checkout page is slow since Monday. Have codex find the reason.', ['single:codex']],
  ['这个合同太长了，让 Claude 挑重点', ['single:claude']],
  ['get antigravity to find the cheapest train to Basel on Friday', ['single:gemini']],
  ['@codex 用 claude 的 SDK 写一个最小的例子', ['single:codex']],
  ['@claude @antigravity 这个标题哪个更好：A 还是 B？', ['together:claude,gemini']],
  ['I want both claude and codex to estimate how long this takes', ['together:claude,codex']],
  ['请 claude 和 cursor 分别评估一下这个重构', ['together:claude,cursor']],
  ['codex 写单元测试，claude 写文档', ['split:claude,codex']],
  ['let gemini check the flights and claude check the hotels', ['split:claude,gemini']],
  [
    'Ask claude to list the risks, then have codex write a test for each of them',
    ['chain:claude,codex<claude'],
  ],
  ['让 codex 导出数据，再让 claude 做成图表', ['chain:codex,claude<codex']],
  ['antigravity 搜资料，claude 根据资料写初稿', ['chain:gemini,claude<gemini']],
  [
    'have cursor build the form and claude review the code',
    ['review:cursor,claude<cursor', 'chain:cursor,claude<cursor'],
  ],
  ['@codex 修一下登录的 bug，修完 @claude 把关', ['review:codex,claude<codex', 'chain:codex,claude<codex']],
  ['让 antigravity 看看 codex 上面的方案有没有漏洞', ['second_opinion:gemini'], 'codex'],
  ['@claude do you agree with what codex said?', ['second_opinion:claude', 'single:claude'], 'codex'],
  ['公司都在用 claude，我们要不要也买', ['none:']],
  ['What happened in the meeting with Claude Dupont?', ['none:']],
  ["don't let codex touch my files", ['none:']],
  ['帮我写一篇《让 claude 替你写代码》的文章', ['none:']],
  ['claude 和 antigravity', ['none:', 'clarify:']],
]

/**
 * Each row has a recent run, and that alone must not turn a question into work. "claude 说的对吗" asks
 * for a judgement without asking an agent for it, so the answer is "none:" whether Gemini or
 * Claude has just finished. The last row does ask Claude for more. The first two messages differ
 * by a character and the question mark; they need different texts, because the test finds a row by
 * its text.
 */
const FROM_USE: PlanCase[] = [
  ['claude 说的对吗', ['none:'], 'gemini'],
  ['claude 说得对吗？', ['none:'], 'claude'],
  ['你觉得 codex 的回答怎么样', ['none:'], 'codex'],
  ['claude 再查一下 AMD', ['single:claude'], 'claude'],
]

const IN_ANY_WORDS: PlanCase[] = [
  ['Pass it on to Claude', ['single:claude']],
  ['给 codex 做吧', ['single:codex']],
  ['@codex same question', ['single:codex']],
  ['@claude 继续', ['single:claude']],
  ['@claude und @codex: warum ist die Seite so langsam?', ['together:claude,codex']],
  ['Glaubst du, dass Claude besser ist als Codex?', ['none:']],
]

const NOT_NOW: PlanCase[] = [
  ['明天上午九点让 claude 删除 临时.txt', ['later:']],
  ['Tomorrow at 9am have claude delete temp.txt', ['later:']],
  ['Morgen um 9 soll Codex die alten Logs löschen', ['later:']],
  ['tonight, have codex delete the old logs', ['later:']],
  ['每周五 codex 汇总一下这周的 PR', ['later:']],
  ['change the routine to run by Claude', ['later:']],
  ['@codex delete temp.txt tomorrow', ['later:']],
  ['@codex lösche temp.txt morgen um 9', ['later:']],
  ['@codex change the deadline in plan.md to Friday', ['single:codex']],
  ['@codex ändere die Frist in plan.md auf Freitag', ['single:codex']],
  ['@claude 帮我看看明天的天气', ['single:claude']],
  ['@codex change the reminder colour to blue', ['single:codex']],
  ['@codex find out why the backup fails every night', ['single:codex']],
  ['@claude explain how to fix the slow login', ['single:claude']],
  ['让 claude 分析一下特斯拉每天的成交量', ['single:claude']],
]

/**
 * The position in this list, counted from 1, is the number that the command line takes and the
 * report prints. WITH_TAGS has 18 rows, so the first row of ASKS is number 19. A row added in the
 * middle moves the numbers of those after it; at the end, it moves none. Keep each message unique,
 * since a search by text finds just the first.
 */
export const CASES: readonly PlanCase[] = [
  ...WITH_TAGS,
  ...ASKS,
  ...REMARKS,
  ...HELD_OUT,
  ...FROM_USE,
  ...IN_ANY_WORDS,
  ...NOT_NOW,
]
