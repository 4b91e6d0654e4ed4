/*
 * Checks when two calls count as the same action, and what becomes of a waiting proposal once its
 * action has been done. The table compares pairs of calls directly and stores nothing. The last
 * test goes through storage: it files two proposals, queues a message for each and then reports
 * each action as done in turn.
 */
import { expect, test } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { outboxHas, queueOutbox } from '../../chat/outbox.ts'
import type { ToolCall } from '../turn.ts'
import { fileProposals, markStarted, pendingProposals } from './proposals.ts'
import { isSameAction, supersedeProposals } from './superseded.ts'

useFreshHome()

const todo = (text: string): ToolCall => ({ name: 'add_todo', args: { text } })
/**
 * The subject lies two levels down in `args`, where it is found by the last part of its path.
 * `helper` varies so that a draft can have the same recipient and subject as a sent mail.
 */
const mail = (to: string, subject: string, helper = '+send'): ToolCall => {
  const inner = { service: 'gmail', helper, flags: { to, subject } }
  return { name: 'call_skill', args: { skill_id: 'gws', tool_name: 'run', arguments: inner } }
}

const message = (channel: string): ToolCall => ({
  name: 'call_skill',
  args: { skill_id: 'slack', tool_name: 'send_message', arguments: { channel, text: 'Lunch at one' } },
})

// The call just done comes first, the waiting one second. "Tax" and "tax" match only by equal
// fingerprints: three letters are below `SHORTEST_MATTER`, which also keeps "Tax" from being found
// in "Taxi for Ann".
test.each<[string, ToolCall, ToolCall, boolean]>([
  ['more words', todo('Reply to the  landlord today'), todo('reply to the landlord'), true],
  ['fewer words', todo('Reply to the landlord'), todo('reply to the landlord today'), true],
  ['another matter', todo('Buy milk'), todo('reply to the landlord'), false],
  ['another tool', { name: 'schedule_task', args: { title: 'Buy milk' } }, todo('Buy milk'), false],
  ['a short word alone', todo('Tax'), todo('tax'), true],
  ['a short word in a longer one', todo('Tax'), todo('Taxi for Ann'), false],
  ['the same mail', mail('Ann@a.example', 'Re: The offer'), mail('ann@a.example', 'The offer'), true],
  ['a mail to somebody else', mail('bob@a.example', 'The offer'), mail('ann@a.example', 'The offer'), false],
  ['the same in another channel', message('#general'), message('#random'), false],
  ['a draft of it', mail('ann@a.example', 'The offer', '+draft'), mail('ann@a.example', 'The offer'), false],
])('a call does the same as a waiting one, case "%s"', (_, done, waiting, expected) => {
  expect(isSameAction(done, waiting)).toBe(expected)
})

test('an action that was just done in the chat is withdrawn, with the message that would offer it', () => {
  // Two is the most that one turn may file, so both are stored, in this order.
  const [landlord, milk] = fileProposals([todo('Reply to the landlord'), todo('Buy milk')], 'check-in')
  const marks = { quotesOthers: false, quotesMail: false }
  const card = { source: 'approval', marker: '', text: 'x', ...marks, expiresAt: Date.now() + 1000 } as const
  // The key must contain the id, since that is how a queued message is matched to an open
  // proposal.
  queueOutbox({ ...card, key: `approval:${landlord!.id}` })
  queueOutbox({ ...card, key: `approval:${milk!.id}` })
  supersedeProposals(todo('reply to the landlord'))
  expect(pendingProposals()).toEqual([milk])
  expect(outboxHas({ key: `approval:${landlord!.id}` })).toBe(false)
  expect(outboxHas({ key: `approval:${milk!.id}` })).toBe(true)

  // This proposal is being carried out and must not be closed here.
  markStarted(milk!.id)
  // The text matches exactly, so only `startedAt` keeps this one open.
  supersedeProposals(todo('Buy milk'))
  expect(pendingProposals()).toHaveLength(1)
})
