/*
 * Gathers, under one label each, functions that push a single text through the parsers for agent
 * output, banners, messages, plans and reviews, and hands them to testReadingTime. No entry checks
 * what a parser returns. Several pass the text both bare and behind a lead such as 让 claude or a
 * must-fix heading, so that it also reaches the code that runs after such a lead.
 */
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { countBlocking } from './agent-runs/team/must-fix.ts'
import { scrubAgentInternals } from './agent-runs/write-up.ts'
import { bannerText } from './result-banner.ts'
import { planByRules } from './routing/plan/plan-by-rules.ts'
import { parsePlan } from './routing/plan/read-plan.ts'
import { stepLegText } from './routing/plan/step-text.ts'
import { parseMentions, stripBareLead } from './routing/words/agent-mentions.ts'
import { fixNameTypos } from './routing/words/agent-names.ts'
import { ordersWork } from './routing/words/agent-work.ts'
import { isWriteAsk } from './routing/words/ask-words.ts'
import { namedAgents } from './routing/words/asked-agents.ts'
import { isScheduleAsk, timingOf } from './routing/words/schedule-ask.ts'

// Among the names, the replaceAll variant turns each space into two mentions: a text with 3 spaces
// gains 6, while the other variant adds two at any length.
testReadingTime({
  'what an agent prints': scrubAgentInternals,
  'the result of a scheduled task': bannerText,
  'a message that may be meant for coding agents': (text) => [
    fixNameTypos(text),
    parseMentions(text),
    stripBareLead(`让 claude ${text}`),
    isWriteAsk(text),
    timingOf(text),
    isScheduleAsk(text),
    isScheduleAsk(`每天 ${text} every day`),
    ordersWork(text),
    ordersWork(`分析 ${text}`),
  ],
  'a message with names of coding agents': (text) => [
    ...[`@claude ${text} @codex ${text}`, text.replaceAll(' ', ' @claude 看 @codex ')].map((named) => [
      namedAgents(named),
      planByRules(named, { hasRecentRun: true }),
    ]),
  ],
  'a plan for coding agents': (text) => {
    const step = { id: 'a', agent: 'claude' as const, task: text, after: [] }
    // Step b waits for a, so both tasks of the chain carry the text.
    const steps = [step, { ...step, id: 'b', after: ['a'] }]
    const plan = { mode: 'chain' as const, steps, notWorking: [] }
    const context = { text: `让 claude ${text}`, atAgents: [], hasRecentRun: true }
    return [parsePlan(plan, context), stepLegText(plan, step, text)]
  },
  'the review of a coding agent': (text) => [countBlocking(text), countBlocking(`## must fix\n${text}`)],
})
