/*
 * Checks which stretches of Markdown reach the change function, by putting brackets around each
 * "x" it is given. The rest must come back unchanged.
 */
import { expect, test } from 'vitest'
import { changeOutsideCode, changeProse } from './prose.ts'

/** Puts each "x" that may be changed in brackets. */
const mark = (text: string) => text.replace(/x/g, '(x)')

// "#x" is prose because a heading needs a space after its "#". A code span can't cross a blank
// line, so those lone backticks hide nothing. Four backticks aren't closed by three, and a fence
// that is never closed hides everything to the end.
test.each([
  ['x\n# x\n  ### x\n#x', '(x)\n# x\n  ### x\n#(x)'],
  ['`x` x ``a ` x`` x ` x', '`x` (x) ``a ` x`` (x) ` (x)'],
  ['a `x\nx` x\n\n` x\n\n` x', 'a `x\nx` (x)\n\n` (x)\n\n` (x)'],
  ['x\n```js\nx ` x\n```\nx\n~~~\n```\nx\n~~~\nx', '(x)\n```js\nx ` x\n```\n(x)\n~~~\n```\nx\n~~~\n(x)'],
  [
    '- x\n- ```\n  x\n  ```\n- x\n> ```\n> x\n> ```\r\nx',
    '- (x)\n- ```\n  x\n  ```\n- (x)\n> ```\n> x\n> ```\r\n(x)',
  ],
  ['x\n````\n```\nx\n````\nx\n```\nx\n\nx', '(x)\n````\n```\nx\n````\n(x)\n```\nx\n\nx'],
  ['x [[x|x]] x [x](x) x [a](b_(x)_x) x', '(x) [[x|x]] (x) [x](x) (x) [a](b_(x)_x) (x)'],
  ['![x](x x.png) [![x](x)](x) x [x](x', '![x](x x.png) [![x](x)](x) (x) [x](x'],
  ['[x][1] x\n[1]: x\n[^1]: x', '[x][1] (x)\n[1]: x\n[^1]: (x)'],
  [
    '<img alt="x"> x <https://x/x> a < x https://a.b/?q=x&x 见http://a/x，x',
    '<img alt="x"> (x) <https://x/x> a < (x) https://a.b/?q=x&x 见http://a/x，(x)',
  ],
  ['x <!-- x\n\nx --> x', '(x) <!-- x\n\nx --> (x)'],
])('code, headings, links and addresses in %j stay as they are', (text, marked) => {
  expect(changeProse(text, mark)).toBe(marked)
})

test("headings and links can be changed too, as long as they aren't code", () => {
  expect(changeOutsideCode('# x\n[[x]] `x` [x](x)\n```\nx', mark)).toBe(
    '# (x)\n[[(x)]] `x` [(x)]((x))\n```\nx',
  )
})
