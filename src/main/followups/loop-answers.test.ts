import { expect, test } from 'vitest'
import { feedbackChips } from './loop-answers.ts'

test('a message about loops gets three buttons that answer for all of them', () => {
  expect(feedbackChips(['abcdefgh'], 'zh')).toEqual([
    '>>> [loop_done:abcdefgh] 完成了',
    '>>> [loop_later:abcdefgh] 明天再说',
    '>>> [loop_drop:abcdefgh] 别再提了',
  ])
  expect(feedbackChips(['abcdefgh', 'qrstuvwx'], 'en')).toEqual([
    '>>> [loop_done:abcdefgh.qrstuvwx] All handled',
    '>>> [loop_later:abcdefgh.qrstuvwx] Tomorrow',
    ">>> [loop_drop:abcdefgh.qrstuvwx] Don't raise these",
  ])
  expect(feedbackChips([], 'en')).toEqual([])
})
