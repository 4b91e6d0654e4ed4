// Asks a model which coding agents a message puts to work, and with what.

import type { AgentId } from '../../../../shared/agent-profiles.ts'
import { excerpt } from '../../../../shared/text.ts'

export interface PlannerInput {
  /** The message as the user has typed it. */
  text: string
  /** The agents with an "@". */
  atAgents: readonly AgentId[]
  /** One line about what an agent has done just before, or nothing. */
  recentRun: string
  /** A few earlier rows of the conversation, or nothing. */
  recent: string
}

const ROLE = `You route one chat message in Ombrel, a personal assistant app. The user has AI teammates: local agent command-line tools that can research the web, analyse, and work on code and files. Decide whether the message asks teammates to do work, which ones, how they work together, and the exact task of each. Answer with one JSON object and nothing else.`

const TEAMMATES = `TEAMMATES (id: names that the user may type, sometimes misspelt)
- claude: "Claude Code", "claude", "cc"
- codex: "Codex", "codex"
- gemini: "Antigravity", "antigravity", "agy", "gemini"
- cursor: "Cursor", "cursor agent"
"cc" and a bare "cursor" are everyday words: they name a teammate only with @, or when the teammate is clearly asked.`

const MODES = `MODES
- single: one teammate does the task. "用 codex 查一下这个包的最新版本"
- together: 2–3 teammates each do the SAME task independently; the answers are compared. "claude 和 codex 都看看这个方案", "have claude and codex both estimate this"
- split: 2–3 teammates each do a DIFFERENT, independent part at the same time. "claude 做前端，codex 做后端"
- chain: a later step needs an earlier step's result. Each step lists in "after" the ids it needs. Two steps: "claude analyses it, then codex summarises the analysis" → b after a. Three steps: "claude looks up X, codex looks up Y, then antigravity compares them" → a and b side by side, c after both.
- review: one teammate writes or changes code or files, then another reviews that change. The writer comes first; the reviewer has the writer in "after". "let codex fix it and claude review the change"
- second_opinion: one teammate judges what ANOTHER teammate already did earlier in the conversation: "刚才", "上面", "之前", "previous", what another teammate said. One step, the judge; the judged teammate goes into "not_working" as "object". "让 codex 看看 claude 刚才的结果"
- later: the message wants something to be done at a later time, or again and again ("tomorrow at 9, have claude …", "每天早上让 codex …"), or it sets up, changes, cancels or runs a reminder, a routine or another scheduled task of the user. Ombrel looks after these herself, whoever shall do the work: no steps, even for a teammate with @ or if no teammate is named. A time or a reminder that is only the subject of the work is not "later": "@codex change the colour of the reminder to blue", "@codex change the deadline in plan.md to Friday", "@claude how will the weather be tomorrow?", "@claude find out why the backup fails every night".
- none: nobody is asked to do anything; the message only talks about teammates: an opinion, a comparison, pricing, how to install or use them, a question about them. "claude 和 codex 哪个便宜", "how do I install codex?"
- clarify: teammates are addressed, but there is no task at all: two tags, or two bare names, and nothing else. "@claude @codex"`

const RULES = `RULES
1. People write in any language and in any words. A teammate gets work only when the message asks it, or hands it something over ("Lass Codex die Tests reparieren", "pass it on to claude", "给 codex 做吧"). In Chinese and English, that is mostly: "让", "叫", "请", "用", "交给" or "派" before its name; "ask", "have", "let", "tell" or "get" before it; its name followed by "来", "去" or "帮我" and a task; an @ tag; or a clause that begins with its name followed by its task. A name that is the subject of an opinion or a question is no ask. Words that report what a teammate already did are no ask. Quoted or pasted text asks nobody. A request made to Ombrel herself ("你帮我…", "can you…") is work for nobody. When unsure about a name without @, it gets no work.
2. The ADDRESSED line lists the teammates tagged with @. Each of them must appear in "steps" or in "not_working". A teammate that the message does not name never gets work.
3. A part of the message that names no teammate ("and summarise it for me", "最后给我结论") is no step: Ombrel writes the final answer herself. What else the message wants of her, such as a mail, a reminder or a to-do, goes into "for_ombrel", as a request that can be understood by itself, in the words of the message. She offers it afterwards.
4. "task" is a complete instruction for that teammate alone, in the language of the message. Keep every specific exactly: company names, tickers, numbers, dates, web addresses, file names. Leave out the teammate's own name and the words that addressed it. A chain step that uses earlier results says what to do with them. In "together", every step gets the same task.
5. "evidence" holds the exact words of the message that ask this teammate, misspellings included.
6. "refers_back" is true if the message can't be understood without what was said before it: "do it", "same question", "继续", "is that right?".
7. Step ids are "a", "b", "c", "d". At most 3 different teammates and 4 steps.`

const SHAPE = `JSON SHAPE
{"mode":"chain","steps":[{"id":"a","agent":"claude","task":"…","after":[],"evidence":"…"}],"not_working":[{"agent":"codex","as":"object"}],"refers_back":false,"for_ombrel":""}
"object": what this teammate did is being judged. "topic": it is only talked about. "not_working" is [] when there is nobody; "steps" is [] for "later", "none" and "clarify".`

type ExampleStep = [agent: AgentId, task: string, evidence: string, after?: string[]]

const example = (
  message: string,
  mode: string,
  steps: ExampleStep[],
  notWorking: [AgentId, 'object' | 'topic'][] = [],
  refersBack = false,
  forOmbrel = '',
) =>
  `Message: ${message}\n${JSON.stringify({
    mode,
    steps: steps.map(([agent, task, evidence, after = []], at) => ({
      id: 'abcd'[at],
      agent,
      task,
      after,
      evidence,
    })),
    not_working: notWorking.map(([agent, as]) => ({ agent, as })),
    refers_back: refersBack,
    for_ombrel: forOmbrel,
  })}`

const EXAMPLES = [
  example('ask claude to analyse NVDA and antigrivaity to summary', 'chain', [
    ['claude', 'Analyse NVDA', 'ask claude to analyse NVDA'],
    ['gemini', 'Summarise the analysis of NVDA from the previous step', 'antigrivaity to summary', ['a']],
  ]),
  example('让 claude 查 TSLA，codex 查 BYD，然后 antigravity 对比一下两家', 'chain', [
    ['claude', '查 TSLA', '让 claude 查 TSLA'],
    ['codex', '查 BYD', 'codex 查 BYD'],
    ['gemini', '根据前两步的结果，对比 TSLA 和 BYD', 'antigravity 对比一下两家', ['a', 'b']],
  ]),
  example('@claude @codex 这个查询为什么这么慢', 'together', [
    ['claude', '这个查询为什么这么慢', '@claude'],
    ['codex', '这个查询为什么这么慢', '@codex'],
  ]),
  example('claude 做前端页面，codex 做后端接口', 'split', [
    ['claude', '做前端页面', 'claude 做前端页面'],
    ['codex', '做后端接口', 'codex 做后端接口'],
  ]),
  example('让 claude 给登录页加一个“记住我”选项，codex 审一下', 'review', [
    ['claude', '给登录页加一个“记住我”选项', '让 claude 给登录页加一个“记住我”选项'],
    ['codex', '审查上一步对登录页的改动', 'codex 审一下', ['a']],
  ]),
  example(
    '@codex 看看 @claude 刚才的结果对不对',
    'second_opinion',
    [['codex', '看看 Claude Code 刚才的结果对不对', '@codex 看看']],
    [['claude', 'object']],
    true,
  ),
  example('让 cluade 查一下今天的科技新闻', 'single', [
    ['claude', '查一下今天的科技新闻', '让 cluade 查一下'],
  ]),
  example('让 claude 调研一下 Notion 的定价，然后给我总结一下', 'single', [
    ['claude', '调研 Notion 的定价', '让 claude 调研一下'],
  ]),
  example(
    '给 ann@example.com 写封邮件说我晚点到，再让 codex 查一下她的火车几点到',
    'single',
    [['codex', '查一下 Ann 的火车几点到', '让 codex 查一下']],
    [],
    false,
    '给 ann@example.com 写封邮件说我晚点到',
  ),
  example(
    '我觉得 codex 比 claude 好用',
    'none',
    [],
    [
      ['codex', 'topic'],
      ['claude', 'topic'],
    ],
  ),
  example(
    'compare what claude and codex cost',
    'none',
    [],
    [
      ['claude', 'topic'],
      ['codex', 'topic'],
    ],
  ),
  example('@claude @antigravity', 'clarify', []),
  example('Morgen um 9 soll @codex die alten Logs löschen', 'later', []),
]

const PLANNER_SYSTEM = [ROLE, TEAMMATES, MODES, RULES, SHAPE, `EXAMPLES\n${EXAMPLES.join('\n')}`].join('\n\n')

const MOST_CHARS = 2400
const FIRST_CHARS = 1800
const LAST_CHARS = 400

/** The request to the model that makes the plan. `parsePlan` reads its answer. */
export function plannerMessages({ text, atAgents, recentRun, recent }: PlannerInput) {
  const lines = [
    `Message: ${shorten(text)}`,
    `ADDRESSED with @: ${atAgents.join(', ') || 'none'}`,
    `Recent teammate run: ${recentRun || 'none'}`,
  ]
  if (recent) {
    lines.push(
      'Recent conversation (only to resolve "it", "刚才" and the like — plan the Message, not this):',
      recent,
    )
  }
  return [
    { role: 'system' as const, content: PLANNER_SYSTEM },
    { role: 'user' as const, content: lines.join('\n') },
  ]
}

function shorten(text: string): string {
  if (text.length <= MOST_CHARS) return text
  const left = text.length - FIRST_CHARS - LAST_CHARS
  const end = excerpt(text, text.length - LAST_CHARS, text.length)
  return `${excerpt(text, 0, FIRST_CHARS)}\n…[${left} characters cut]…\n${end}`
}
