/*
 * Checks both ways to answer a card: a tap, through `answerApprovalChip`, and typed words, through
 * `approvedByWords`. Approving only puts work in the queue, so the tests look at what `takeWork`
 * hands out, at which proposals are still pending and at what was said in the chat. No action is
 * carried out here.
 */
import { expect, test } from 'vitest'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { useLocalPrograms, usersWish } from '../../../testing/local-programs.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { takeHeldCalls } from '../../assistant/approvals/held-calls.ts'
import { closeProposals, fileProposals, pendingProposals } from '../../assistant/approvals/proposals.ts'
import { conversation } from '../../chat/conversation.ts'
import { finishWork, takeWork } from '../../tasks/work-queue.ts'
import { answerApprovalChip, approvedByWords } from './approval-chips.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ application: { version: '1.2.3', locale: () => 'zh-CN' }, windows: { all: () => [] } })

/**
 * Files one to-do for each text and returns the ids, which joined by dots form the argument of a
 * chip.
 */
const prepare = (...texts: string[]) => {
  const calls = texts.map((text) => ({ name: 'add_todo', args: { text } }))
  return fileProposals(calls, 'check-in').map(({ id }) => id)
}
const said = async () => (await conversation()).rows.map(({ content }) => content)

test('a double tap queues the actions of a card once, and another tap repeats those that failed', async () => {
  const ids = prepare('a', 'b')
  const chip = ids.join('.')
  // Gives `rateOutbox` a sent message with the source `approval`, which the tap is to rate as
  // `pos`.
  writeData('bot/outbox.json', { items: [], sent: [{ at: Date.now(), sources: ['approval'] }] })
  for (let tap = 0; tap < 2; tap++) {
    // `BAD` and `x` aren't eight lowercase letters, so they are dropped. Both taps therefore build
    // the same key, with 0 tries, and the queue takes it once.
    expect(await answerApprovalChip('act_ok', `${chip}.BAD.x`)).toEqual({ ok: true, note: '' })
  }
  const work = takeWork('approval-answer')
  expect(work).toMatchObject([{ key: `approval:${chip}:0`, payload: { ids } }])
  expect(JSON.parse(readData('bot/outbox.json')).sent).toMatchObject([{ rating: 'pos' }])
  finishWork(work, 'done')

  // The same chip now stands for the failed action alone. Its one failed try changes the end of
  // the key from 0 to 1, so the queue accepts it again.
  closeProposals([ids[0]!], 'done')
  closeProposals([ids[1]!], 'failed')
  await answerApprovalChip('act_ok', chip)
  expect(takeWork('approval-answer')).toMatchObject([{ key: `approval:${ids[1]}:1` }])
  expect(await said()).toEqual([])
})

test('a reminder that was approved in time does not expire while it waits for the assistant', async () => {
  const spec = { kind: 'once', at: Date.now() + 3_600_000 }
  const args = { title: 'Call Ann', instruction: 'Remind me: Call Ann', spec }
  const [reminder] = fileProposals([{ name: 'schedule_task', args }], 'schedule')
  await answerApprovalChip('act_ok', reminder!.id)
  // The approved reminder has to outlast its own time, an hour from now, as it may still be in the
  // queue then.
  expect(pendingProposals()[0]!.expiresAt).toBeGreaterThan(spec.at)
})

test('a card can be declined, and a later tap on it says that it is no longer open', async () => {
  const chip = prepare('a', 'b').join('.')
  await answerApprovalChip('act_no', chip)
  expect(pendingProposals()).toEqual([])
  // An action that was declined isn't filed a second time.
  expect(prepare('a')).toEqual([])
  // The notices follow the language of the conversation: Chinese from the locale at first, English
  // after this message.
  await (await conversation()).add({ role: 'user', content: 'What is on today?' })
  await answerApprovalChip('act_ok', chip)
  expect(takeWork('approval-answer')).toEqual([])
  expect(await said()).toEqual([
    '好，不做了。',
    'What is on today?',
    'That one is already taken care of, or it lapsed.',
  ])
  expect(await answerApprovalChip('loop_done', chip)).toBeNull()
})

test('a yes to one of several actions approves none of them by itself', async () => {
  const ids = prepare('a', 'b').join('.')
  const card = { role: 'assistant' as const, content: 'x', ts: 1, suggestions: [`[act_ok:${ids}] Go ahead`] }
  // The faked judgement refuses any yes to a card with two actions. The bare "Yes" below still
  // approves both, so it is accepted without asking for that judgement.
  usersWish.yes = ({ count }) => count !== 2
  expect(await approvedByWords({ content: 'Yes, send Ben the list', ts: 9000 }, [card])).toBeNull()
  expect(await approvedByWords({ content: 'Yes', ts: 9000 }, [card])).toBe(ids)
})

test('a typed yes approves the card right above it, in any language, and nothing else', async () => {
  const [ids] = prepare('a')
  const row = (role: BotMessage['role'], suggestions?: string[]) => ({
    role,
    content: 'x',
    ts: 1,
    suggestions,
  })
  const says = (content: string, ts = 9000) => ({ content, ts })
  const card = row('assistant', [`[act_ok:${ids}] Go ahead`, `[act_no:${ids}] No need`])
  expect(await approvedByWords(says('Yes, go ahead!'), [row('user'), card, row('system')])).toBe(ids)
  expect(await approvedByWords(says('Yes, but later'), [card])).toBeNull()
  usersWish.yes = true
  expect(await approvedByWords(says('Ja bitte'), [card])).toBe(ids)
  // The question mark keeps this from counting, even though the faked judgement says yes.
  expect(await approvedByWords(says('Oui ?'), [card])).toBeNull()
  // A later row from the assistant or the user takes the card's place, while the system row
  // further up did not.
  expect(await approvedByWords(says('yes'), [card, row('assistant', ['Yes'])])).toBeNull()
  expect(await approvedByWords(says('yes'), [card, row('user')])).toBeNull()
  expect(await approvedByWords(says('yes'), [])).toBeNull()
  // The card has come unasked while the user was answering something else.
  expect(await approvedByWords(says('yes', 2000), [{ ...card, answers: null }])).toBeNull()
  // This "yes" comes from the button of another card above.
  const { note } = (await answerApprovalChip('act_yes', 'abcd'))!
  // The tap on `act_yes` is still unused, and as long as it is, `approvedByWords` looks at no
  // card. `takeHeldCalls` uses it up, after which a typed yes counts again.
  expect(await approvedByWords(says(note), [card])).toBeNull()
  takeHeldCalls([{ role: 'user', ...says(note) }])
  expect(await approvedByWords(says('yes'), [card])).toBe(ids)
  closeProposals([ids!], 'done')
  expect(await approvedByWords(says('yes'), [card])).toBeNull()
})
