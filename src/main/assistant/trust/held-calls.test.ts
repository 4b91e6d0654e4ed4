import { beforeEach, expect, test } from 'vitest'
import type { BotMessage } from '../../../shared/contract/chat.ts'
import type { ToolCall } from '../turn.ts'
import { holdCalls, takeApprovedCalls } from './held-calls.ts'

const MINUTE = 60_000
const mail: ToolCall = { name: 'call_skill', args: { skill_id: 'gws' } }
const todo: ToolCall = { name: 'add_todo', args: { text: 'Buy milk' } }

/** The conversation as it is stored, which never has more than these rows. */
let rows: BotMessage[] = []
const MOST_ROWS = 500

function say(role: BotMessage['role'], content: string, after = 1000): BotMessage {
  const row = { role, content, ts: (rows.at(-1)?.ts ?? 0) + after }
  rows = [...rows, row].slice(-MOST_ROWS)
  return row
}

function ask(...calls: ToolCall[]): void {
  holdCalls(calls, say('assistant', 'I held this for you.'))
}

function answerWith(content: string, after?: number): ToolCall[] {
  say('user', content, after)
  return takeApprovedCalls(rows)
}

beforeEach(() => {
  rows = []
  for (let at = 0; at < MOST_ROWS; at++) say(at % 2 ? 'assistant' : 'user', 'Hello.')
})

test('a go-ahead right after the question approves what was held, once, however long the conversation is', () => {
  say('user', 'Mail Ines.')
  ask(mail, todo)
  say('system', 'Reminder: lunch')
  expect(answerWith('Yes, go ahead', 14 * MINUTE)).toEqual([mail, todo])
  expect(answerWith('Yes, go ahead')).toEqual([])
})

test.each<[what: string, before: () => void, words: string, after?: number]>([
  ['another answer', () => {}, 'no, leave it'],
  ['a late one', () => {}, 'yes', 15 * MINUTE + 1],
  [
    'one to something that was said since',
    () => say('assistant', 'Lunch is at noon. Shall I remind you?'),
    'ok',
  ],
  ['one after another message', () => say('user', 'What is on today?'), 'yes'],
])('%s approves nothing, and a later go-ahead does not either', (_, before, words, after) => {
  ask(mail)
  before()
  expect(answerWith(words, after)).toEqual([])
  expect(answerWith('yes')).toEqual([])
})

test('what a turn holds takes the place of what an earlier one held', () => {
  ask(mail)
  ask(todo)
  expect(answerWith('yes')).toEqual([todo])
})
