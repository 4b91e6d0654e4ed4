import { testReadingTime } from '../../testing/hostile-texts.ts'
import { LOGIN_WALL, problemIn, problemInPlaceOfAnswer } from './agent-failure.ts'
import { antigravityResult } from './antigravity-answer.ts'
import { claudeResult, parseClaudeStreamLine } from './claude-events.ts'
import { codexEvents } from './codex-events.ts'
import { signedInFrom } from './probe-agent.ts'
import { parseQuotaText } from './quota-text.ts'
import { stepLabel } from './step-labels.ts'

testReadingTime({
  "an agent's output": (text) => [
    claudeResult(text),
    antigravityResult(text),
    LOGIN_WALL.test(text),
    problemIn(text),
    problemInPlaceOfAnswer(text.slice(0, 1000)),
    parseQuotaText(`usage limit, resets ${text}`),
    parseQuotaText(text),
    signedInFrom(text),
  ],
  'a command of Codex': (text) =>
    codexEvents()(
      JSON.stringify({
        type: 'item.started',
        item: { type: 'command_execution', command: `sh -c ${text}` },
      }),
    ),
  "an agent's step": (text) => [
    parseClaudeStreamLine(text),
    stepLabel('WebFetch', text, ({ en }) => en),
    stepLabel(text, text, ({ en }) => en),
  ],
})
