import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { listTodos } from '../../tasks/todos.ts'
import { takeTurn } from '../../turns/turn-slot.ts'
import { answerReview } from './answer-questions.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] }, power: { isOnline: () => true } })

const REVIEW = {
  questions: [
    { kind: 'interest', q: 'How long is the flight?', why: 'they travel', plan: 'weather' },
    { kind: 'follow-up', q: 'Did Lena answer?', why: 'she was asked', plan: 'mail' },
  ],
  zh: false,
  day: '2026-11-30',
  readOn: '2026-12-01',
} as const
const review = { ...REVIEW, questions: [...REVIEW.questions] }
const asked = () => requests.findLast(({ route }) => route === IN_HOUSE)!.body

test('the questions of a day are answered without changing anything, and one of them is checked again', async () => {
  vi.stubEnv('OMBREL_APPROVALS', '1')
  const call = { name: 'add_todo', arguments: '{"text":"Ask Lena"}' }
  const message = { content: null, tool_calls: [{ id: '1', type: 'function', function: call }] }
  const words = '**1. Flight**\nTwo hours.\n>>> Book it'
  answer(IN_HOUSE, { body: { choices: [{ message }] } }, saying(`${words}\n\`\`\`memory\n{}\n\`\`\``))
  const answers = { message: words, quotesMail: false }
  expect(await answerReview(review)).toEqual(answers)
  expect(asked()).toContain('2. (follow-up) Did Lena answer?')
  expect([asked().includes('not available in this turn'), listTodos()]).toEqual([true, []])
  await answerReview({ ...review, earlier: answers })
  expect(asked()).toContain('under the bold heading 2')
  vi.unstubAllEnvs()
})

test('there may be no answers, and the assistant may be busy or fail', async () => {
  for (const words of ['Sorry.\n SKIP \nNothing found.', '**SKIP**。', 'NONE']) {
    answer(IN_HOUSE, saying(words))
    expect(await answerReview(review)).toBeNull()
  }
  expect(await takeTurn('Hello', () => answerReview(review))).toBe('skipped')
  answer(IN_HOUSE, { status: 400, body: 'no' })
  await expect(answerReview(review)).rejects.toThrow('400')
})
