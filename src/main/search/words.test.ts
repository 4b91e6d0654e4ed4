import { expect, test } from 'vitest'
import { lowerCase, tokenize, wordOf } from './words.ts'

test.each([
  ['Hello, World_2 hello', ['hello', 'world_2', 'hello']],
  ['Q4项目进展ok', ['q4', '项目', '目进', '进展', 'ok']],
  ['a中b 中', ['a', '中', 'b', '中']],
  ['かな 한국어 Straße', ['かな', '한국어', 'straße']],
  ['㐀鿿 豈\ufad9', ['㐀鿿', '豈\ufad9']],
  ['İstanbul', ['istanbul']],
  ['… !', []],
])('%s', (text, words) => {
  expect(tokenize(text).map(wordOf)).toEqual(words)
  expect(lowerCase(text)).toHaveLength(text.length)
})
