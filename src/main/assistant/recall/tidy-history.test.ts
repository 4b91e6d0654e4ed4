import { expect, test, vi } from 'vitest'
import type { BotMessage } from '../../../shared/contract/chat.ts'
import { tidyWindow } from './tidy-history.ts'

const at = (time: string) => new Date(time).getTime()
const row = (role: BotMessage['role'], content: string, time: string): BotMessage => ({
  role,
  content,
  ts: at(time),
})

test('the model reads briefs of earlier days as one line, and everything else as it was', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: at('2026-10-29T00:05') })
  const asked = row('user', 'What did Lena say?', '2026-10-28T09:00')
  const answer = row('assistant', 'That she will\ncall.', '2026-10-28T09:01')
  // Ombrel says by itself what had to wait for the answer, which is not the worse for it.
  const notice = row('assistant', 'The minutes are ready.', '2026-10-28T09:02')
  const brief = row('assistant', `Two\n\nmeetings${'.'.repeat(200)}`, '2026-10-28T23:58')
  const todays = row('assistant', 'One\nmeeting', '2026-10-29T00:01')
  const seen = tidyWindow([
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
