import { expect, test } from 'vitest'
import { terms } from './terms.ts'

test.each([
  ['Italian noodles', ['italian', 'noodles']],
  ['意面很好吃', ['意面', '面很', '很好', '好吃']],
  ["Kestrel's follow-up in Q3, a b", ['kestrel', 'follow-up', 'q3']],
  ['我的 Kestrel 项目', ['kestrel', '项目']],
  ['一下 茶 的', ['茶']],
  ['What is the …?', []],
])('%s', (text, expected) => {
  expect(terms(text)).toEqual(expected)
})
