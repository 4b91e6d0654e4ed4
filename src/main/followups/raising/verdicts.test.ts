/*
 * Checks how a reply of the model is taken apart into the text for the user and the verdicts on
 * the loops asked about. Each reply is built from plain text and a fenced block of JSON, then
 * damaged or varied as models do, and must still give a usable message and only well-formed
 * verdicts.
 */
import { expect, test } from 'vitest'
import { splitFollowUpReply } from './verdicts.ts'

const IDS = ['abcdefgh', 'qrstuvwx']
const split = (reply: string) => splitFollowUpReply(reply, IDS)
const block = (content: unknown) => `\`\`\`followups\n${JSON.stringify(content)}\n\`\`\``

// Ids and notes are trimmed, states are read in any case, and an empty note is left out. `said` is
// kept only for open loops, so it vanishes from the "done" verdict. An id that wasn't asked about
// is dropped, and the first verdict on a loop wins over a later one. All this must also hold when
// the block is labelled `json` or not at all.
test('a reply is split into the message and one verdict for each loop that was asked about', () => {
  const items = [
    { id: 'abcdefgh', state: 'open', note: '' },
    { id: ' qrstuvwx ', state: 'Done', note: ' 周二已发 ', said: false },
    { id: 'zzzzzzzz', state: 'gone' },
    { id: 'abcdefgh', state: 'done' },
  ]
  const reply = `合同还没发给王总。\n\n${block({ items })}`
  for (const written of [reply, reply.replace('followups', 'json'), reply.replace('followups', '')]) {
    expect(split(written)).toEqual({
      message: '合同还没发给王总。',
      verdicts: [
        { id: 'abcdefgh', state: 'open' },
        { id: 'qrstuvwx', state: 'done', note: '周二已发' },
      ],
    })
  }
})

test.each([
  [
    'a loop that the message leaves out',
    [{ id: 'abcdefgh', state: 'open', said: 'False' }],
    [{ id: 'abcdefgh', state: 'open', said: false }],
  ],
  [
    'a long note',
    [{ id: 'abcdefgh', state: 'gone', note: 'a'.repeat(999) }],
    [{ id: 'abcdefgh', state: 'gone', note: 'a'.repeat(200) }],
  ],
  ['unknown states', [{ id: 'abcdefgh', state: 'maybe' }, { id: 'qrstuvwx' }, null, 7], []],
  ['no list at all', { items: 'all done' }, []],
])('reads verdicts with %s', (_, content, verdicts) => {
  expect(split(`NONE\n${block(content)}`)).toEqual({ message: '', verdicts })
})

// "None" on a line of its own empties the message only if it comes first or if every verdict is
// settled. Here it comes last: without verdicts, or with an open loop, the text survives; with the
// loop done, it goes.
test('one line "none" takes no reminder away, unless all is settled', () => {
  const open = block({ items: [{ id: 'abcdefgh', state: 'open' }] })
  const done = block({ items: [{ id: 'abcdefgh', state: 'done' }] })
  const message = '- The lease is due today.\nQuestions:\nNone'
  expect([
    split(message),
    split(`${message}\n${open}`),
    split(`Tom signed it.\n\nNONE\n${done}`),
  ]).toMatchObject([{ message }, { message }, { message: '' }])
})

// A block cut off in its content or in its label is removed, but an ordinary code block stays in
// the message.
test.each([
  ['The lease is still open.', 'The lease is still open.'],
  ['none。', ''],
  ['**NONE**\n\nBoth are handled.', ''],
  ['None of them is done.', 'None of them is done.'],
  ['Still open.\n```followups\n{"items":[{"id":"abcdefgh","sta', 'Still open.'],
  ['Still open.\n```FOLLOWUPS', 'Still open.'],
  ['Still open.\n```follow', 'Still open.'],
  ['Run this:\n```\nnpm test\n```', 'Run this:\n```\nnpm test\n```'],
])('the message in the reply %j is %j', (reply, message) => {
  expect(split(reply)).toEqual({ message, verdicts: [] })
})
