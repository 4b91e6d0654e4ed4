import { beforeEach, expect, test, vi } from 'vitest'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { dateWindow } from '../../../shared/dates/date-window.ts'
import { formatEarlierChat, pairExchanges, searchEarlierChat } from './earlier-chat.ts'

// A Thursday.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-10-29T15:00') }))

const row = (role: BotMessage['role'], time: string, content: string): BotMessage => ({
  role,
  content,
  ts: new Date(time).getTime(),
})

const CHAT = [
  row('user', '2026-10-20T10:00', '华芯科技的报价是多少？'),
  row('assistant', '2026-10-20T10:05', '48 万，\n含运费。'),
  // This message was not an answer, since it came much later.
  row('assistant', '2026-10-20T10:45', 'Good morning!'),
  row('user', '2026-10-26T09:00', 'Where do we hold the offsite?'),
  row('system', '2026-10-26T09:01', 'Cancelled.'),
  row('assistant', '2026-10-26T09:02', 'In Lisbon.'),
  row('assistant', '2026-10-26T09:03', 'In May.'),
  row('user', '2026-10-28T18:00', '帮我订周五的餐厅'),
]

async function recalled(question: string): Promise<string> {
  return formatEarlierChat(await searchEarlierChat(question, pairExchanges(CHAT), dateWindow(question)))
}

const QUOTE = '- 2026-10-20 10:00 — User: "华芯科技的报价是多少？" → You: "48 万， 含运费。"'
const GREETING = '- 2026-10-20 10:45 — You: "Good morning!"'
const OFFSITE = '- 2026-10-26 09:00 — User: "Where do we hold the offsite?" → You: "In Lisbon. In May."'
const DINNER = '- 2026-10-28 18:00 — User: "帮我订周五的餐厅" (no reply)'

const BY_WORDS = 'Earlier in this chat (older than the messages you can see):'
const BY_DAYS = 'Earlier in this chat, from the day or period asked about (latest first):'
const LATEST = 'Earlier in this chat — the most recent messages before the ones you can see (latest first):'

test.each([
  ['上次华芯科技的报价是多少', BY_WORDS, [QUOTE]],
  ['what did we discuss this week about the offsite', BY_WORDS, [OFFSITE]],
  ['上次聊到哪了', LATEST, [DINNER, OFFSITE, GREETING]],
  ['Where were we?', LATEST, [DINNER, OFFSITE, GREETING]],
  ['昨天说了什么', BY_DAYS, [DINNER]],
  ['what did we say yesterday about the offsite', BY_WORDS, [DINNER, OFFSITE]],
  ['what was said last week', BY_DAYS, [GREETING, QUOTE]],
])('"%s" finds the right part of the chat', async (question, head, lines) => {
  expect(await recalled(question)).toBe([head, ...lines].join('\n'))
})

test.each(['quarterly tax filing', '季度报税', 'what did we say last month'])(
  '"%s" finds nothing',
  async (question) => {
    expect(await recalled(question)).toBe('')
  },
)

test('what Ombrel says by itself answers no question', async () => {
  const digest = { ...row('assistant', '2026-10-26T09:01', 'Your week'), answers: null }
  const [asked, , ...answered] = CHAT.slice(3)
  expect(pairExchanges([asked!, digest, ...answered]).slice(0, 2)).toMatchObject([
    { user: 'Where do we hold the offsite?', reply: 'In Lisbon.\nIn May.' },
    { user: '', reply: 'Your week' },
  ])
})

test('long messages are shortened, and so is the whole text', () => {
  const at = new Date('2026-10-20T10:00').getTime()
  const long = { at, user: 'a'.repeat(300), reply: 'b'.repeat(300) }
  const [, first] = formatEarlierChat({ exchanges: [long], foundBy: 'words' }).split('\n')
  expect(first).toBe(`- 2026-10-20 10:00 — User: "${'a'.repeat(219)}…" → You: "${'b'.repeat(279)}…"`)
  expect(formatEarlierChat({ exchanges: Array(9).fill(long), foundBy: 'words' })).toHaveLength(1800)
})
