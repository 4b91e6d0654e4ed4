/*
 * Checks that the last visible line is found in raw terminal output, and that shortening a very
 * long output first doesn't change it.
 */
import { expect, test } from 'vitest'
import { endOfOutput, lastLine } from './agent-output.ts'

test.each([
  ['First\n  I look at the tests. \n\n', 'I look at the tests.'],
  ['\n \n', '…'],
  ['x'.repeat(120), 'x'.repeat(120)],
  [`a${'x'.repeat(120)}`, `…${'x'.repeat(120)}`],
  // No half of an emoji is left over.
  [`😀${'x'.repeat(119)}`, `…${'x'.repeat(119)}`],
  ['10 %\r20 %\r', '20 %'],
  ['\u001b]0;agent\u0007\u001b[1;32m正在看\u001b[0m 测试\u0008\u0000 [1]\u001b[3', '正在看 测试 [1]'],
  ['a\t[Done]', 'a\t[Done]'],
])('of %j, the last line is shown', (written, line) => {
  expect(lastLine(written)).toBe(line)
})

test('the end of a very long output has the same last line', () => {
  // The last line alone is longer than the 4000 characters kept, so the shortened text has no line
  // break, yet more than the 120 shown.
  const written = `${'A line\n'.repeat(100_000)}${'x'.repeat(100_000)}`
  expect(endOfOutput(written).length).toBeLessThan(10_000)
  expect(lastLine(endOfOutput(written))).toBe(lastLine(written))
})
