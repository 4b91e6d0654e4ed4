import { beforeEach, expect, test, vi } from 'vitest'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { conversation } from '../../chat/conversation.ts'
import type { ToolCall } from '../turn.ts'
import { heldCard, idOfCard } from './card.ts'
import { holdCalls, takeHeldCalls, tapCard } from './held-calls.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })

const MINUTE = 60_000
const mail: ToolCall = { name: 'call_skill', args: { skill_id: 'gws' } }
const todo: ToolCall = { name: 'add_todo', args: { text: 'Buy milk' } }

/** The conversation, which keeps only the newest rows. */
let rows: BotMessage[] = []
const MOST_ROWS = 500

function say(role: BotMessage['role'], content: string, after = 1000): BotMessage {
  const asksGoAhead = content === QUESTION
  const row = { role, asksGoAhead, content, ts: (rows.at(-1)?.ts ?? 0) + after }
  rows = [...rows, row].slice(-MOST_ROWS)
  return row
}

/** Adds the result of a scheduled task that an agent has carried out. */
function bring(content: string): BotMessage {
  say('assistant', '').run = {
    id: 'r',
    scheduleId: 's',
    agent: 'codex',
    task: 'Brief',
    state: 'done',
    startedAt: 1,
    steps: [],
  }
  say('system', '⏰ Brief')
  return say('assistant', content)
}

const QUESTION = 'I held this for you. Shall I do it?'
const ask = (...calls: ToolCall[]) => holdCalls(calls, say('assistant', QUESTION))

function answerWith(content: string, after?: number) {
  say('user', content, after)
  return decideOn(rows)
}

function decideOn(conversation: BotMessage[]) {
  const { approved, expired, areGone } = takeHeldCalls(conversation)
  return { approved, expired, areGone }
}

const NOTHING = { approved: [], expired: [], areGone: false }

beforeEach(() => {
  rows = []
  for (let at = 0; at < MOST_ROWS; at++) say(at % 2 ? 'assistant' : 'user', 'Hello.')
})

test('a go-ahead approves the calls that the last answer asks about, and only once', () => {
  say('user', 'Mail Ines.')
  ask(mail, todo)
  say('system', 'The recording has ended.')
  expect(answerWith('Yes, go ahead', 14 * MINUTE)).toMatchObject({ approved: [mail, todo], expired: [] })
  say('assistant', 'Done.')
  expect(answerWith('Yes, go ahead')).toEqual(NOTHING)
})

test('after a "yes" to the newest card, the ones above it no longer say that they wait', async () => {
  const chat = await conversation()
  const card = async (call: ToolCall) => {
    const row = await chat.add({
      role: 'assistant',
      content: `Shall I?\n\n${heldCard([call], 'en').text}`,
      asksGoAhead: true,
      quotesOthers: false,
    })
    holdCalls([call], row)
  }
  await card(mail)
  await card(todo)
  await chat.add({ role: 'user', content: 'Yes' })
  expect(takeHeldCalls(chat.rows)).toMatchObject({ approved: [todo], expired: [mail] })
  await vi.waitFor(() =>
    expect(chat.rows.map(({ content }) => content.split('\n')[2] ?? content)).toEqual([
      '✋ Not sent',
      '👍 You said yes',
      'Yes',
    ]),
  )
})

test('a "yes" in the moment in which a task asks for something is not meant for that, but a tap on its button is', () => {
  const askNow = () => holdCalls([mail], bring(QUESTION))
  askNow()
  expect(answerWith('Yes', 2000)).toMatchObject({ approved: [], expired: [mail] })
  askNow()
  tapCard(idOfCard([mail]))
  expect(answerWith('Yes', 2000)).toMatchObject({ approved: [mail], expired: [] })
})

test('a tap on the button of a card means that card, whatever stands below it, and however late', () => {
  ask(mail)
  ask(todo)
  bring('Lunch is at noon. Shall I book a table?')
  tapCard(idOfCard([mail]))
  expect(answerWith('Yes, go ahead', 60 * MINUTE)).toMatchObject({ approved: [mail], expired: [todo] })
})

test.each<[what: string, since: () => void, approved: ToolCall[], expired: ToolCall[], after?: number]>([
  ['a reminder has rung', () => bring('Reminder: lunch'), [], [mail]],
  ['a task has asked for another go-ahead', () => holdCalls([todo], bring(QUESTION)), [todo], [mail], 9000],
  [
    'a task has just put another card below',
    () => holdCalls([todo], bring(QUESTION)),
    [],
    [mail, todo],
    2000,
  ],
  ['something else was said', () => say('assistant', 'The meeting is over.'), [], [mail]],
  ['a quarter of an hour has passed', () => {}, [], [mail], 15 * MINUTE + 1],
  ['another message got its answer', () => void answerWith('What is on today?'), [], []],
])('a "yes" approves only what it can mean when %s', (_, since, approved, expired, after) => {
  ask(mail)
  since()
  expect(answerWith('yes', after)).toEqual({ approved, expired, areGone: false })
  say('assistant', 'Done.')
  expect(answerWith('yes')).toEqual(NOTHING)
})

test('a "yes" that was written before a task asked something does not approve the calls of that task', () => {
  ask(mail)
  const yes = say('user', 'yes')
  holdCalls([todo], bring(QUESTION))
  expect(takeHeldCalls([...rows.filter((row) => row !== yes), yes])).toMatchObject({
    approved: [mail],
    expired: [],
  })
  expect(answerWith('yes', 9000)).toMatchObject({ approved: [todo], expired: [] })
})

test('after any other answer, a later go-ahead approves nothing', () => {
  ask(mail)
  expect([answerWith('no, leave it'), answerWith('yes')]).toEqual([NOTHING, NOTHING])
})

test('a "yes" to calls that are no longer kept is recognised, unless the question was answered meanwhile', () => {
  // This question is from before a restart, after which only the conversation is left.
  say('assistant', QUESTION)
  expect(answerWith('yes')).toEqual({ ...NOTHING, areGone: true })
  expect(answerWith('yes')).toEqual({ ...NOTHING, areGone: true })
  const impatient = say('user', 'yes')
  say('assistant', 'Done.')
  expect(decideOn([...rows.filter((row) => row !== impatient), impatient])).toEqual(NOTHING)
})

test('two go-aheads before the answer comes count as one', () => {
  ask(mail)
  say('user', 'yes')
  expect(answerWith('yes please')).toMatchObject({ approved: [mail], expired: [] })
})

test('what was asked about twice, since the user wrote meanwhile, is asked about no more after one "yes"', () => {
  const list = (instruction: string): ToolCall => ({
    name: 'schedule_task',
    args: { title: 'Meetings of the day', instruction },
  })
  const [first, second] = [list('List my meetings'), list("List today's meetings")]
  say('user', 'List my meetings each morning')
  const { ts } = say('user', 'Not on Sundays')
  ask(first, todo)
  expect(decideOn(rows.filter((row) => row.ts <= ts))).toEqual(NOTHING)
  ask(second)
  expect(answerWith('Yes')).toEqual({ approved: [second], expired: [todo], areGone: false })
})
