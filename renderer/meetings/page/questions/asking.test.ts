/*
 * Tests the thread of questions against a fake core: what is sent to the model, what is kept, and
 * what is recorded in the conversation. Before each test, the module is loaded again, so its store
 * starts empty. The fake model picks its answer by words in the question and leaves the messages
 * in `sent`, while recorded exchanges collect in `logged`. Some tests replace that model through
 * `core.answers`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '../../../../src/shared/contract/assist.ts'
import { MODEL_FAILURES, modelError } from '../../../../src/shared/model-failure.ts'
import { installFakeCore } from '../../../testing/fake-core.ts'

const about = {
  title: 'Harbour pilot',
  summary: 'Pay [@00:10]\n- Raise [@notes]',
  notes: 'Call Mia',
  said: ['Hello.'],
}
let core: ReturnType<typeof installFakeCore>
let thread: typeof import('./asking.ts')
let sent: ChatMessage[]
let logged: string[][]

beforeEach(async () => {
  vi.resetModules()
  logged = []
  core = installFakeCore({
    'assist:chat': (messages) => {
      sent = messages
      const question = String(messages.at(-1)?.content)
      // A question with "fail" ends in an error, and one with "silence" gets an empty answer.
      if (question.includes('fail')) throw modelError('error')
      return question.includes('silence') ? '' : `About ${question}`
    },
    'bot:logExchange': (...exchange) => void logged.push(exchange),
  })
  thread = await import('./asking.ts')
})

const asked = () => thread.useThread.getState().asked

test('sends the last three answered questions along with the next', async () => {
  for (const question of ['one', 'two', 'fail', 'three', 'silence', ' ']) await thread.ask(question, about)
  await thread.ask(' 谁负责？ ', about)
  // Four earlier questions have an answer, which makes eight messages. The last six are kept, so
  // "one" drops out. "fail" has no answer to send, and the blank question was never asked.
  expect(sent.map(({ content }) => content)).toEqual([
    expect.stringContaining('You are Ombrel'),
    'MEETING CONTEXT:\nMEETING: Harbour pilot\nSUMMARY: Pay\n- Raise [@notes]\nTRANSCRIPT:\nHello.\n\nMY NOTES:\nCall Mia',
    'two',
    'About QUESTION: two',
    'three',
    'About QUESTION: three',
    'silence',
    '(no answer)',
    'QUESTION: 谁负责？',
  ])
  // "silence" is missing here, since an empty answer is shown but not recorded. The language of
  // the question decides the wording, hence the Chinese fourth entry.
  expect(logged.map(([where]) => where)).toEqual([
    ...Array(3).fill('asked on the meeting page "Harbour pilot"'),
    '会议《Harbour pilot》页面提问',
  ])
})

test('answers one question at a time, and asks a failed one again as the latest', async () => {
  await thread.ask('fail', about)
  // This promise keeps "one" running until the test resolves it, so the next `ask` and `retry`
  // must both be ignored.
  const slow = Promise.withResolvers<string>()
  core.answers['assist:chat'] = () => slow.promise
  const running = thread.ask('one', about)
  await thread.ask('two', about)
  thread.retry(asked()[0]!, about)
  expect(asked().map(({ question }) => question)).toEqual(['fail', 'one'])
  slow.resolve('Answer')
  await running
  // No waiting is needed: `retry` removes the failed entry and appends the new one before its
  // first `await`.
  thread.retry(asked()[0]!, about)
  expect(asked().map(({ question }) => question)).toEqual(['one', 'fail'])
})

test('records an answer in the conversation although the panel was closed', async () => {
  const running = thread.ask('one', about)
  thread.clearThread()
  await running
  expect(asked()).toEqual([])
  expect(logged).toHaveLength(1)
})

test.each([
  [modelError('allowance').message, MODEL_FAILURES.allowance.en],
  ['something else', MODEL_FAILURES.error.en],
])('explains the failure "%s" in plain words', async (message, expected) => {
  core.answers['assist:chat'] = () => {
    // Electron wraps an error from the main process in such a text, so the failure has to be
    // recognized inside it.
    throw new Error(`Error invoking remote method 'assist:chat': Error: ${message}`)
  }
  await thread.ask('one', about)
  expect(asked()[0]!.error).toBe(expected)
})

test('sends only the passages that the question needs if the transcript is too long for the model', async () => {
  // The passages come to more than 90,000 characters, and the fake model refuses a context above
  // 30,000. The first request holds everything, and a later one must be short enough.
  const said = Array.from({ length: 2000 }, (_, at) => `## Tom  _(${at}:00)_\n\nWe talk about topic ${at}.\n`)
  said[900] = '## Ana  _(900:00)_\n\nThe harbour fee is 4,200 euros.\n'
  const sizes: number[] = []
  core.answers['assist:chat'] = (messages) => {
    sent = messages
    sizes.push(String(messages[1]!.content).length)
    if (sizes.at(-1)! > 30_000) throw modelError('too_long')
    return 'It is 4,200 euros.'
  }
  await thread.ask('How high is the harbour fee?', { ...about, said })
  expect(asked()[0]).toMatchObject({ answer: 'It is 4,200 euros.' })
  expect(sizes[0]).toBeGreaterThan(said.join('').length)
  const context = String(sent[1]!.content)
  // The passage with the fee must come with its neighbours 899 and 901, and the notes must still
  // end the context.
  expect(context).toMatch(
    /passages.*may have been said elsewhere[\s\S]*topic 899\.[\s\S]*4,200 euros[\s\S]*topic 901\.[\s\S]*Call Mia$/,
  )
})
