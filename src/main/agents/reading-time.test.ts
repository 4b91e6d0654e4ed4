import { testReadingTime } from '../../testing/hostile-texts.ts'
import { LOGIN_WALL, problemIn, problemInPlaceOfAnswer } from './output/agent-failure.ts'
import { antigravityResult } from './output/antigravity-answer.ts'
import { claudeResult, parseClaudeStreamLine } from './output/claude-events.ts'
import { codexEvents } from './output/codex-events.ts'
import { parseQuotaText } from './output/quota-text.ts'
import { stepLabel } from './output/step-labels.ts'
import { signedInFrom } from './probe-agent.ts'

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
        type: 'item.completed',
        item: { type: 'command_execution', command: `sh -c ${text}` },
      }),
    ),
  "an agent's step": (text) => [
    parseClaudeStreamLine(text),
    stepLabel({ tool: 'WebFetch', detail: text }, ({ en }) => en),
    stepLabel({ tool: text, detail: text }, ({ en }) => en),
  ],
})
