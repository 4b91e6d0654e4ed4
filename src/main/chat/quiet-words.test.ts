import { expect, test } from 'vitest'
import { hasNothingToSay } from './quiet-words.ts'

test.each([
  'SKIP',
  '**SKIP**.',
  'HEARTBEAT_OK',
  'NONE',
  '**NONE**。',
  'SKIP (public holiday)',
  'SKIP（用户今天休假）',
  'HEARTBEAT_OK — nothing is due.',
  'SKIP\n\nNothing has changed since this morning.',
  'No rain today.\n\nSKIP\n',
])('a model that answers %j has nothing to say', (text) => {
  expect(hasNothingToSay(text)).toBe(true)
})

test.each([
  'Skip the 3 pm call: Lena is ill.',
  'Lena wants to SKIP the review. Is that fine?',
  'crane: PASS\ndock:\nSKIP\npier: PASS',
  'SKIPPED: two of nine tests.',
  'None of your invoices is open.',
  'NONE OF YOUR INVOICES IS OPEN.',
  'Open invoices:\nNONE',
  '会议取消了，可以 SKIP。明天再说。',
])('%j is told to the user', (text) => {
  expect(hasNothingToSay(text)).toBe(false)
})
