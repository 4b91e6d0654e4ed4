/*
 * Checks which transcript lines count as questions, in English and Chinese, mostly by wording
 * without a question mark.
 */
import { expect, test } from 'vitest'
import { isQuestionLine } from './question-line.ts'

test.each([
  'What do you think?',
  'We saw it slip, didn’t we? So maybe you can summarize what had been discussed.',
  'Maybe you can summarize what had been discussed.',
  'Can you pull up the numbers from last week.',
  'Please remind me what we agreed on pricing',
  '昨天那个会我们定了什么',
  '你能不能把上次的结论总结一下。',
  '帮我看下预算是多少',
  '这个方案可以吗，还是要再改',
  'How long does the pilot run',
])('"%s" is a question', (line) => expect(isQuestionLine(line)).toBe(true))

// Near misses: "What a day." has 11 characters, one fewer than a question word at the start needs,
// and 给我 in 申请已经发给我了 follows 发, which doesn't begin a request.
test.each([
  'We agreed to ship on Friday.',
  'Okay, so, let us keep this briefing simple.',
  'Lena delivers the patch tomorrow morning.',
  '今天下午三点开会讨论定价方案。',
  'Yes please, and the second one as well.',
  'We would like to ship it in May, please note the date.',
  '我觉得可以，就这么定了。',
  '他们可以先试用一个月。',
  '申请已经发给我了。',
  'What a day.',
  'Hi',
])('"%s" is no question', (line) => expect(isQuestionLine(line)).toBe(false))
