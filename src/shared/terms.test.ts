import { expect, test } from 'vitest'
import { mentions, terms } from './terms.ts'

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

test.each([
  ['The pricing deck went to Lena this morning', 'Send Lena the revised pricing deck', true],
  ["What's on my calendar tomorrow?", 'Send Lena the revised pricing deck', false],
  ['I have to call the bank tomorrow', 'Call Ana', false],
  ['Did I call Ana yet?', 'Call Ana', true],
  ['Have I paid the invoice?', 'The invoice', true],
  ['报价单早上已经发给王总了', '把报价单发给王总', true],
  ['明天有什么安排', '把报价单发给王总', false],
  ['Anything at all', '…', false],
])('%s / %s: a mention is %s', (message, matter, isMentioned) => {
  expect(mentions(message)(matter)).toBe(isMentioned)
})
