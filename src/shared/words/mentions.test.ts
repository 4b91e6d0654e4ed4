/*
 * Checks which spellings and word edges `mentionsName` accepts, and that names shorter than two
 * characters are not found.
 */
import { expect, test } from 'vitest'
import { mentionsName } from './mentions.ts'

test('a Latin name is only found as a whole word, a Chinese name also inside a sentence without blanks', () => {
  const mentions = [
    ['ask Atlas about it', 'atlas', true],
    ['atlases are due', 'Atlas', false],
    ['(c++)', 'C++', true],
    ['昨天王小明说', '小明', true],
    ['José arrives'.normalize('NFD'), 'josé', true],
    ['Jose\u0301', 'Jose', false],
    ["O'Neil", 'O’Neil', true],
    ['أرسل الخطة لمحمد', 'محمد', true],
    ['a plan', 'a', false],
    ['anything', '  ', false],
  ] as const
  // Text and name are in both arrays so that a failure shows which row it belongs to.
  for (const [text, name, expected] of mentions)
    expect([text, name, mentionsName(text, name)]).toEqual([text, name, expected])
})
