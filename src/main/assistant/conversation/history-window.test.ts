import { expect, test, vi } from 'vitest'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { shortenOldBriefs, windowHistory } from './history-window.ts'

/**
 * Makes a chat of questions and answers. Only the rows at the positions `anchors` have a timestamp that makes them
 * anchors.
 */
function chat(exchanges: number, ...anchors: number[]): BotMessage[] {
  return Array.from({ length: 2 * exchanges }, (_, at) => ({
    role: at % 2 ? 'assistant' : 'user',
    content: String(at),
    ts: at * 80_000 + (anchors.includes(at) ? 0 : 1000),
  }))
}

test.each([
  ['all of a short chat', chat(10), '0'],
  ['the latest ten exchanges', chat(40), '59'],
  ['also the rows before them back to the nearest anchor', chat(40, 40, 50, 58, 70), '58'],
  ['nothing more when the next anchor is too far away', chat(40, 43), '59'],
  ['the rows from an anchor that is just near enough', chat(40, 44), '44'],
  ['not the whole long chat, even if its first row is an anchor', chat(11, 0), '1'],
])('the model sees %s', (_, rows, first) => {
  expect(windowHistory(rows)[0]!.content).toBe(first)
  expect(windowHistory(rows).at(-1)).toBe(rows.at(-1))
})

test('the model does not see system rows and cards without text', () => {
  const run = { id: 'r', agent: 'claude', task: 't', state: 'done', startedAt: 0, steps: [] } as const
  const rows: BotMessage[] = [
    { role: 'system', content: '⏰ Stretch', ts: 1 },
    { role: 'assistant', content: ' ', ts: 2, run: { ...run, steps: [] } },
    { role: 'assistant', content: 'Done', ts: 3, run: { ...run, steps: [] } },
  ]
  expect(windowHistory(rows).map(({ content }) => content)).toEqual(['Done'])
})

const at = (time: string) => new Date(time).getTime()
const row = (role: BotMessage['role'], content: string, time: string): BotMessage => ({
  role,
  content,
  ts: at(time),
})

test('the model sees briefs of earlier days shortened to one line, and everything else unchanged', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: at('2026-10-29T00:05') })
  const asked = row('user', 'What did Lena say?', '2026-10-28T09:00')
  const answer = row('assistant', 'That she will\ncall.', '2026-10-28T09:01')
  // This is a notice that Ombrel added by itself, and not the result of a task.
  const notice = row('assistant', 'The minutes are ready.', '2026-10-28T09:02')
  const brief = row('assistant', `Two\n\nmeetings${'.'.repeat(200)}`, '2026-10-28T23:58')
  const todays = row('assistant', 'One\nmeeting', '2026-10-29T00:01')
  const seen = shortenOldBriefs([
    asked,
    answer,
    row('system', 'Cancelled.', '2026-10-28T09:02'),
    notice,
    row('system', '⏰ 早间简报', '2026-10-28T23:57'),
    brief,
    row('system', '⏰ Morning brief', '2026-10-29T00:00'),
    todays,
  ])
  const gist = `Two meetings${'.'.repeat(147)}…`
  expect(seen).toEqual([asked, answer, notice, { ...brief, content: `⏰ 早间简报: ${gist}` }, todays])
})
