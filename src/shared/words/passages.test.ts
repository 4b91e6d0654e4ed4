import { expect, test } from 'vitest'
import { passagesFor } from './passages.ts'

const talk = Array.from(
  { length: 100 },
  (_, at) => `[${at}:00] Tom: We go on with the usual matters, part ${at}.`,
)
const withPrice = talk.with(20, '[20:00] Ana: 这个季度的预算是多少？ The budget is 16,500 euros.')

test.each([
  ['What was the budget?', /\[19:00\][\s\S]*16,500 euros[\s\S]*\[21:00\]/],
  ['预算定了吗', /16,500 euros/],
])('the question "%s" finds its passage, together with the lines beside it', (question, expected) => {
  const found = passagesFor(question, withPrice, 600)
  expect(found).toMatch(expected)
  expect(found.length).toBeLessThanOrEqual(600)
})

test('a long speech without a pause is split', () => {
  const speech = `${talk.join(' ')} The budget is 16,500 euros. ${talk.join(' ')}`
  const found = passagesFor('budget', ['## Ana', speech], 3000)
  expect(found).toContain('16,500 euros')
  expect(found.length).toBeLessThanOrEqual(3000)
})

test('a short text stays whole, and without a question the passages are taken from all parts of the text', () => {
  expect(passagesFor('budget', withPrice, 100_000)).toBe(withPrice.join('\n'))
  const taken = [...passagesFor('', talk, 1200).matchAll(/\[(\d+):00\]/g)].map(([, at]) => Number(at))
  for (const quarter of [0, 25, 50, 75]) {
    expect(taken.some((at) => at >= quarter && at < quarter + 25)).toBe(true)
  }
})
