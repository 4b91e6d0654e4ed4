import { beforeEach, expect, test } from 'vitest'
import type { BotMessage } from '../../../shared/contract/chat.ts'
import type { ToolCall } from '../turn.ts'
import { holdCalls, takeHeldCalls } from './held-calls.ts'

const MINUTE = 60_000
const mail: ToolCall = { name: 'call_skill', args: { skill_id: 'gws' } }
const todo: ToolCall = { name: 'add_todo', args: { text: 'Buy milk' } }

/** The conversation as it is stored, which never has more than these rows. */
let rows: BotMessage[] = []
const MOST_ROWS = 500

function say(role: BotMessage['role'], content: string, after = 1000): BotMessage {
  const asksGoAhead = content === QUESTION
  const row = { role, asksGoAhead, content, ts: (rows.at(-1)?.ts ?? 0) + after }
  rows = [...rows, row].slice(-MOST_ROWS)
  return row
}

/** What a scheduled task brings. */
function bring(content: string): BotMessage {
  say('system', '⏰ Brief')
  return say('assistant', content)
}

const QUESTION = 'I held this for you. Shall I do it?'
const ask = (...calls: ToolCall[]) => holdCalls(calls, say('assistant', QUESTION))

function answerWith(content: string, after?: number) {
  say('user', content, after)
  return takeHeldCalls(rows)
}

const NOTHING = { approved: [], lapsed: [], areGone: false }

beforeEach(() => {
  rows = []
  for (let at = 0; at < MOST_ROWS; at++) say(at % 2 ? 'assistant' : 'user', 'Hello.')
})

test('a go-ahead to the question approves what was held, once, however long the conversation is', () => {
  say('user', 'Mail Ines.')
  ask(mail, todo)
  say('system', 'The recording has ended.')
  expect(answerWith('Yes, go ahead', 14 * MINUTE)).toMatchObject({ approved: [mail, todo], lapsed: [] })
  say('assistant', 'Done.')
  expect(answerWith('Yes, go ahead')).toEqual(NOTHING)
})

test.each<[what: string, since: () => void, approved: ToolCall[], lapsed: ToolCall[], after?: number]>([
  ['a reminder has rung', () => bring('Reminder: lunch'), [mail], []],
  ['a task has asked something', () => bring('Lunch is at noon. Shall I book a table?'), [], [mail]],
  ['a task has asked for another go-ahead', () => holdCalls([todo], bring(QUESTION)), [todo], [mail]],
  ['something else was said', () => say('assistant', 'The meeting is over.'), [], [mail]],
  ['a quarter of an hour has passed', () => {}, [], [mail], 15 * MINUTE + 1],
  ['another message got its answer', () => void answerWith('What is on today?'), [], []],
])('what a "yes" approves, and what is asked again, when %s', (_, since, approved, lapsed, after) => {
  ask(mail)
  since()
  expect(answerWith('yes', after)).toEqual({ approved, lapsed, areGone: false })
  say('assistant', 'Done.')
  expect(answerWith('yes')).toEqual(NOTHING)
})

test('a "yes" that was written before a task asked is for what was asked before, and the task waits for its own', () => {
  ask(mail)
  const yes = say('user', 'yes')
  holdCalls([todo], bring(QUESTION))
  expect(takeHeldCalls([...rows.filter((row) => row !== yes), yes])).toMatchObject({
    approved: [mail],
    lapsed: [],
  })
  expect(answerWith('yes')).toMatchObject({ approved: [todo], lapsed: [] })
})

test('any other answer approves nothing, and a later go-ahead does not either', () => {
  ask(mail)
  expect([answerWith('no, leave it'), answerWith('yes')]).toEqual([NOTHING, NOTHING])
})

test('a "yes" to what waits no more is known for one, unless the question was answered meanwhile', () => {
  // Asked before Ombrel was started again, which remembers the conversation alone.
  say('assistant', QUESTION)
  expect(answerWith('yes')).toEqual({ ...NOTHING, areGone: true })
  expect(answerWith('yes')).toEqual({ ...NOTHING, areGone: true })
  const impatient = say('user', 'yes')
  say('assistant', 'Done.')
  expect(takeHeldCalls([...rows.filter((row) => row !== impatient), impatient])).toEqual(NOTHING)
})

test('a "yes" that is said twice before the answer comes is one', () => {
  ask(mail)
  say('user', 'yes')
  expect(answerWith('yes please')).toMatchObject({ approved: [mail], lapsed: [] })
})
