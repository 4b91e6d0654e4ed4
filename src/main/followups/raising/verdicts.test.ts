import { expect, test } from 'vitest'
import { splitFollowUpReply } from './verdicts.ts'

const IDS = ['abcdefgh', 'qrstuvwx']
const split = (reply: string) => splitFollowUpReply(reply, IDS)
const block = (content: unknown) => `\`\`\`followups\n${JSON.stringify(content)}\n\`\`\``

test('the user sees the message, and each loop that was asked about gets its first verdict', () => {
  const items = [
    { id: 'abcdefgh', state: 'open', note: '' },
    { id: ' qrstuvwx ', state: 'Done', note: ' 周二已发 ', said: false },
    { id: 'zzzzzzzz', state: 'gone' },
    { id: 'abcdefgh', state: 'done' },
  ]
  expect(split(`合同还没发给王总。\n\n${block({ items })}`)).toEqual({
    message: '合同还没发给王总。',
    verdicts: [
      { id: 'abcdefgh', state: 'open' },
      { id: 'qrstuvwx', state: 'done', note: '周二已发' },
    ],
  })
})

test.each([
  [
    'left out',
    [{ id: 'abcdefgh', state: 'open', said: 'False' }],
    [{ id: 'abcdefgh', state: 'open', said: false }],
  ],
  [
    'long',
    [{ id: 'abcdefgh', state: 'gone', note: 'a'.repeat(999) }],
    [{ id: 'abcdefgh', state: 'gone', note: 'a'.repeat(200) }],
  ],
  ['of an unknown state', [{ id: 'abcdefgh', state: 'maybe' }, { id: 'qrstuvwx' }, null, 7], []],
  ['no list', { items: 'all done' }, []],
])('reads what is %s', (_, content, verdicts) => {
  expect(split(`NONE\n${block(content)}`)).toEqual({ message: '', verdicts })
})

test.each([
  ['The lease is still open.', 'The lease is still open.'],
  ['none。', ''],
  ['None of them is done.', 'None of them is done.'],
  ['Still open.\n```followups\n{"items":[{"id":"abcdefgh","sta', 'Still open.'],
  ['Still open.\n```FOLLOWUPS', 'Still open.'],
  ['Still open.\n```follow', 'Still open.'],
  ['Run this:\n```\nnpm test\n```', 'Run this:\n```\nnpm test\n```'],
])('of the reply %j, %j is said', (reply, message) => {
  expect(split(reply)).toEqual({ message, verdicts: [] })
})
