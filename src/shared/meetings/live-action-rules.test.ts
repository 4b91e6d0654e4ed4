import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { bigramSimilarity, isSameMatter, looksVague, mayHoldAction } from './live-action-rules.ts'

/** A Friday. */
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 9, 9, 14, 0) }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['Remind me to call Ann', true],
  ['周五之前发给我', true],
  ['I will follow-up on that', true],
  ['I will think about it', false],
  ['You get the offer on the 5th', true],
  ['You got the offer last week', false],
  ["I'll send it by EOD", true],
  ["I'll send it by Friday", true],
  ["You'll have it by end of the week", true],
  ['You get the plan today', true],
  ['You get the plan by 5pm', true],
  ["I'll bring ten on the tenth", true],
  ['On the other hand, we had that yesterday', false],
  ['Ich schicke Ihnen das Angebot bis Freitag', true],
  ['Je vous envoie le contrat la semaine prochaine', true],
  ['来週見積もりを送ります', true],
  ['내일까지 견적을 보내겠습니다', true],
  ['Das war ein langer Tag', false],
  // The first is too short, the second too long for one spoken sentence.
  [' 约会吗 ', false],
  [`tomorrow ${'x'.repeat(392)}`, false],
])('whether a model is asked about the line "%s": %s', (line, isWorth) => {
  expect(mayHoldAction(line)).toBe(isWorth)
})

test('a title is vague if nobody understands it days later', () => {
  const vague =
    '下周一查看效果,下周一检查效果,跟进一下,follow up,check on that,Review,看一下结果,同步进展,next Monday check on the numbers'
  expect(vague.split(',').filter((title) => !looksVague(title))).toEqual([])
  const clear = [
    '下周一查看新包装组的 AB 效果数据',
    '观察 3 位人工审核链路新包装组效果数据到明天',
    'Book the launch retro for Oct 20',
    'Send Ann the diagram',
  ]
  expect(clear.filter(looksVague)).toEqual([])
})

test('texts are similar if they share many words or characters', () => {
  expect(bigramSimilarity('Send Ann the plan', 'send the plan, Ann!')).toBe(1)
  expect(bigramSimilarity('给安娜 plan 发报价', '给安娜发报价')).toBeCloseTo(5 / 6)
  expect(bigramSimilarity('Отправить Анне план', 'отправить план Анне')).toBe(1)
  expect(bigramSimilarity('…', '…')).toBe(0)
  expect(bigramSimilarity('Pay invoice 1042', 'Pay invoice 1043')).toBe(0)
  expect(bigramSimilarity('明天给王伟打电话', '明天给王芳打电话')).toBe(0)
})

test('two suggestions for the same day need fewer common words to count as one', () => {
  const plan = { title: 'Send Ann the plan', whenISO: '2026-10-09T09:00' }
  // This title has half of its words in common with the other.
  const draft = { title: 'Send Ann our new plan', whenISO: '2026-10-09T17:00' }
  expect(isSameMatter(plan, draft)).toBe(true)
  expect(isSameMatter(plan, { ...draft, whenISO: '2026-10-10T17:00' })).toBe(false)
  expect(isSameMatter({ ...plan, whenISO: null }, { ...draft, whenISO: null })).toBe(false)
})
