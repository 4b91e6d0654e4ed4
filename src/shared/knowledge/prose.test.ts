import { expect, test } from 'vitest'
import { changeOutsideCode, changeProse } from './prose.ts'

/** Brackets mark what may be changed. */
const mark = (text: string) => text.replace(/x/g, '(x)')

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
])('in %j the prose is what is neither code nor a heading, a link or an address', (text, marked) => {
  expect(changeProse(text, mark)).toBe(marked)
})

test('outside code lie headings and links too', () => {
  expect(changeOutsideCode('# x\n[[x]] `x` [x](x)\n```\nx', mark)).toBe(
    '# (x)\n[[(x)]] `x` [(x)]((x))\n```\nx',
  )
})
