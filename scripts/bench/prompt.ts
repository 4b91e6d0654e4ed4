/*
 * Times `composePrompt` in a fresh home that is first filled with meetings, pages and memories.
 * One message is timed before the repeated rounds and becomes a figure of its own without a limit.
 * Each round then times every entry of `MESSAGES` and gives `medians` their mean, so the length or
 * language of one message doesn't decide the result.
 */
import { composePrompt } from '../../src/main/assistant/prompt/compose.ts'
import { createTurn } from '../../src/main/assistant/turn.ts'
import type { BotMessage } from '../../src/shared/contract/bot-chat.ts'
import { type Figure, medians } from './figure.ts'
import { inFreshHome } from './fresh-home.ts'
import { makeMeetings } from './make-meetings.ts'
import { makeMemories } from './make-memories.ts'
import { makePages } from './make-pages.ts'

const ROWS = 400
const MESSAGES = [
  'what did we decide about the Northpine contract in the last meeting?',
  '上周的季度规划会定了什么',
  'who owns the migration that Lena spoke of?',
  'remind me to write to the warehouse',
]

/** Measures how long it takes to put together the request to the model for a message, after years of use. */
export function measurePrompt(): Promise<Figure[]> {
  return inFreshHome(async (home) => {
    makeMeetings(home, 2000)
    makePages(home, 10_000)
    makeMemories(home, 1000)
    // This has to stay before `medians`, since it stands for the first request in this home.
    const first = await timeFor(MESSAGES[0]!)
    const times = await medians(15, {
      async prompt() {
        let all = 0
        for (const message of MESSAGES) all += await timeFor(message)
        return all / MESSAGES.length
      },
    })
    return [
      { name: 'Request to the model for a message', value: times.prompt, unit: 'ms', limit: 300 },
      { name: 'Request to the model for the first message', value: first, unit: 'ms' },
    ]
  })
}

/**
 * The conversation is made anew for each call, but before the clock starts, so only
 * `composePrompt` counts.
 */
async function timeFor(message: string): Promise<number> {
  const now = Date.now()
  // Roles alternate from `user` at 0 to `assistant` at 399, so the new message follows an answer.
  // Times rise by a minute per row: the first row is 400 minutes old, the last one minute.
  const rows = Array.from({ length: ROWS }, (_, at): BotMessage => {
    const role = at % 2 ? 'assistant' : 'user'
    return { role, content: 'The second quote was lower. '.repeat(20), ts: now - (ROWS - at) * 60_000 }
  })
  const turn = createTurn({ signal: new AbortController().signal, userText: message })
  const begin = performance.now()
  await composePrompt([...rows, { role: 'user', content: message, ts: now }], turn, { notes: [] })
  return performance.now() - begin
}
