import { expect, test } from 'vitest'
import { mayComeFrom, mentions, terms } from './terms.ts'

test.each([
  ['Italian noodles', ['italian', 'noodles']],
  ['意面很好吃', ['意面', '面很', '很好', '好吃']],
  ["Kestrel's follow-up in Q3, a b", ['kestrel', 'follow-up', 'q3']],
  ['我的 Kestrel 项目', ['kestrel', '项目']],
  ['一下 茶 的', ['茶']],
  ['Le résumé de la réunion', ['le', 'résumé', 'de', 'la', 'réunion']],
  ['राम और रीमा', ['राम', 'और', 'रीमा']],
  ['Встреча с Марой', ['встреча', 'марой']],
  ['ประชุมพรุ่งนี้', ['ประชุม', 'พรุ่ง', 'นี้']],
  ['What is the …?', []],
])('the terms of "%s"', (text, expected) => {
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
  ['Did you send Lena the contract?', 'Send Lena the invoice', false],
  ['Send Lena the contract by Friday', 'Send Lena the invoice by Sunday', false],
  ['Send Lena the contract next week', 'Send Lena the invoice next week', false],
  ['合同发给王总了', '把发票发给王总', false],
  ['发票已经发给李雷了', '把合同发给李雷', false],
  ['合同已经寄给李雷了', '把合同发给李雷', true],
  ['Did you pay invoice 1043?', 'Pay invoice 1042', false],
  ['Did you pay the invoice on March 5?', 'Pay invoice 1042', true],
  ['给王芳打过电话了', '给王伟打电话', false],
  ['四月的房租交了', '交三月的房租', false],
  ['Anything at all', '…', false],
])('whether the message "%s" is about "%s": %s', (message, matter, isMentioned) => {
  expect(mentions(message)(matter)).toBe(isMentioned)
})

const TOLD = `About Sync with Ann Marsh:
## Decisions
- Zorblat gets the pilot in December
- The merger is put off until the audit is over
- 预算批准了，陈默负责签合同`

test.each([
  ['- Zorblat starts in winter, and Hugo in May', true],
  ['- merger: waits for the audit', true],
  ['- 陈默签了合同', true],
  ['- Ann has a new desk', true],
  ['- The roof is mended', false],
  ['- Decided to rent the hall for the summer party', false],
  ['- 周会讨论了新网站的颜色', false],
  ['', false],
])('a line may tell of what was deleted, among other things: %s (%s)', (line, isMeant) => {
  expect(mayComeFrom(TOLD)(line)).toBe(isMeant)
})
