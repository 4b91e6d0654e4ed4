/*
 * Checks that joined parts get a space unless the characters on both sides are wide, and that
 * empty parts vanish.
 */
import { expect, test } from 'vitest'
import { joined } from './current-dictation.ts'

test.each([
  [['', 'Call Lena.', 'Then go.'], 'Call Lena. Then go.'],
  [['你好。', '明天见', '，再聊'], '你好。明天见，再聊'],
  [['用', 'Python', '写'], '用 Python 写'],
  [['네.', '좋아요'], '네. 좋아요'],
])('sentences are joined as their language does: %j', (parts, text) => {
  expect(joined(...parts)).toBe(text)
})
