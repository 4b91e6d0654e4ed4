import { expect, test } from 'vitest'
import { hasNothingToSay, isSkippedByModel } from './quiet-words.ts'

test.each([
  'SKIP',
  '**SKIP**.',
  '`SKIP`',
  '[SKIP]',
  'HEARTBEAT_OK',
  'SKIP (public holiday)',
  'SKIP（用户今天休假）',
  'HEARTBEAT_OK — nothing is due.',
  'SKIP\n\nNothing has changed since this morning.',
  'No rain today.\n\nSKIP\n',
])('a model that answers %j has nothing to say', (text) => {
  expect([isSkippedByModel(text), hasNothingToSay(text)]).toEqual([true, true])
})

test.each(['NONE', '**NONE**。', 'None.', 'Skip', 'Heartbeat\\_OK'])(
  '%j may answer what the user has asked, and says nothing unasked',
  (text) => {
    expect([isSkippedByModel(text), hasNothingToSay(text)]).toEqual([false, true])
  },
)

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
  expect([isSkippedByModel(text), hasNothingToSay(text)]).toEqual([false, false])
})
