/*
 * Checks which rows of a chat reach the model and in what shape. Most cases build a chat whose
 * rows carry their own index as content, so that the first row of a window names its position. The
 * last test stops the clock just after midnight, since what counts as an old brief depends on
 * today's date.
 */
import { expect, test, vi } from 'vitest'
import type { BotMessage } from '../../../shared/contract/chat.ts'
import { shortenOldBriefs, windowHistory } from './history-window.ts'

/** Exchanges of two rows each; the rows at `anchors` were written in an eighth second. */
function chat(exchanges: number, ...anchors: number[]): BotMessage[] {
  // 80 seconds is a multiple of 8, so a row at exactly `at * 80_000` is an anchor and one a second
  // later is not: row 3 falls on second 240 as an anchor, otherwise on 241.
  return Array.from({ length: 2 * exchanges }, (_, at) => ({
    role: at % 2 ? 'assistant' : 'user',
    content: String(at),
    ts: at * 80_000 + (anchors.includes(at) ? 0 : 1000),
  }))
}

// With 40 exchanges the user's rows are 0, 2 … 78. The eleventh from the end is 58, so the window
// starts at 59 and may reach back to 59 - 16 + 1 = 44. An anchor at 44 therefore counts and one at
// 43 does not.
test.each([
  ['all of a short chat', chat(10), '0'],
  ['the latest ten exchanges', chat(40), '59'],
  ['those from the nearest anchor before them', chat(40, 40, 50, 58, 70), '58'],
  ['no anchor that is too far away', chat(40, 43), '59'],
  ['the farthest anchor that counts', chat(40, 44), '44'],
  ['never the whole chat for the sake of an anchor', chat(11, 0), '1'],
])('the model sees %s', (_, rows, first) => {
  expect(windowHistory(rows)[0]!.content).toBe(first)
  expect(windowHistory(rows).at(-1)).toBe(rows.at(-1))
})

test('lines of the application and cards without words are no part of the chat', () => {
  // `as const` keeps the literal types but makes `steps` readonly, so each row below puts in an
  // array of its own.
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

test('the model reads briefs of earlier days as one line, and everything else as it was', () => {
  // Only `Date` is faked. At 00:05 a brief from 23:58 is seven minutes old and yet belongs to an
  // earlier day.
  vi.useFakeTimers({ toFake: ['Date'], now: at('2026-10-29T00:05') })
  const asked = row('user', 'What did Lena say?', '2026-10-28T09:00')
  const answer = row('assistant', 'That she will\ncall.', '2026-10-28T09:01')
  // Ombrel says by itself what had to wait for the answer, which is not the worse for it.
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
  // 12 + 147 characters and the ellipsis make 160, so the ellipsis counts towards the limit.
  const gist = `Two meetings${'.'.repeat(147)}…`
  expect(seen).toEqual([asked, answer, notice, { ...brief, content: `⏰ 早间简报: ${gist}` }, todays])
})
