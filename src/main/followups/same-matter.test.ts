import { expect, test } from 'vitest'
import { isSameMatterAs } from './same-matter.ts'

test.each([
  ['Send Lena the revised pricing deck', 'Revised pricing deck for Lena', true],
  ['Reply to Tom', 'Reply to Tom about the budget', true],
  ['Call Ana', 'Call the bank', false],
  ['Send Lena the pricing deck', 'Book the dentist', false],
  ['把报价单发给王总', '周五前把报价单发王总', true],
  ['给林总发报价单', '接孩子去游泳课', false],
  ['把报价单发给王总', 'Send Wang the quote', false],
  ['Send Lena the contract', 'Send Lena the invoice', false],
  ['Send Lena the contract', 'Send the invoice to Lena', false],
  ['Send Lena the contract', 'Send Tom the contract', false],
  ['Tom sends the budget by Friday', 'Tom sends the roadmap by Friday', false],
  ['给王总发合同', '给王总发发票', false],
  ['给王总发合同', '给李总发合同', false],
  ['Send Lena the contract by Friday', 'Send Lena the contract on Monday', true],
  ['Send Lena the deck by Friday', 'Send Lena the deck on Monday', true],
  ['Send Lena the deck by the end of the month', 'Send Lena the deck next week', true],
  ['Send Lena the signed contract', 'Send Lena the final contract', true],
  ['Send Dana the slides', 'Send Dana the slide deck', true],
  ['Send Ana the deck, legal is blocked', 'Send Ana the deck; the customer is waiting', true],
  ['把修改后的报价单发给王总', '周五前把最新的报价单发给王总', true],
  ['给王伟打电话', '给王芳打电话', false],
  ['Pay invoice 1042', 'Pay invoice 1043', false],
  ['付发票1042', '付发票1043', false],
  ['Transfer 1,000 to Ben', 'Transfer 1000 to Ben', true],
  ['把合同寄给李雷', '把合同发给李雷', true],
  ['Pay the rent of March', 'Pay the rent of April', false],
  ['交三月的房租', '交四月的房租', false],
  ['Tom sends the contract', 'Mara sends the contract', false],
  ["Prepare Monday's stand-up", "Prepare Tuesday's stand-up", false],
  ['Call Ana at 9', 'Call Ana tomorrow at 10', true],
  ['给王伟打电话', '周五给王总打电话', true],
  ['', '', false],
])('"%s" and "%s" are about the same matter: %s', (one, other, isSame) => {
  expect([isSameMatterAs(one)(other), isSameMatterAs(other)(one)]).toEqual([isSame, isSame])
})
