import { beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { vocabularyItems } from '../../knowledge/vocabulary.ts'
import { deleteMemory, saveMemory } from '../change-memories.ts'
import { loadMemories } from '../memories.ts'
import { learnFromSummaryEdit, summaryStyleBlock } from './summary-lessons.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 9, 29, 15) }))

const BEFORE =
  'Maya and Tom talked for a long time about the pilot with harbor line, and agreed [@01:10] to start it in May.'
const AFTER = 'Maya and Tom agreed to start the pilot with Harborline in May. Nothing else was settled.'

const teach = (preference: unknown, terms: unknown = []) => answer(IN_HOUSE, saying({ terms, preference }))
const lessons = async () => (await loadMemories()).map(({ name, body }) => [name, body.split('\n')[0]])

test('an edit teaches how names are spelt and how summaries are to be written', async () => {
  const terms = ['Harborline', 'Kubernetes', ' ', 'Maya', 'settled'].map((right) => ({ right }))
  teach({ name: 'Keep It Short!', rule: 'Keep summaries short.\nVery short.' }, [null, ...terms])
  await learnFromSummaryEdit(BEFORE, AFTER)
  expect(
    vocabularyItems()
      .map(({ term }) => term)
      .sort(),
  ).toEqual(['Harborline', 'Maya'])
  expect(await loadMemories()).toMatchObject([
    {
      name: 'summary-style-keep-it-short',
      description: 'Keep summaries short. Very short.',
      type: 'lesson',
      topic: 'ombrel',
      source: 'summary edit',
      status: 'provisional',
      body: 'Keep summaries short. Very short.\nLearned from a summary the user edited by hand on 2026-10-29.',
    },
  ])
})

const CHINESE =
  '玛雅和汤姆讨论了海港公司的试点项目，双方同意五月开始，并决定由汤姆负责准备合同和报价，下周再次开会确认所有细节。由于时间有限，其他的问题留到下一次再谈，包括价格、付款方式和人员安排。'

test.each([
  ['a short summary', 'x '.repeat(39), AFTER, 0],
  ['a short edit', BEFORE, 'They agreed.', 0],
  ['other white space', BEFORE, `${BEFORE.replaceAll(' ', '\n')} [@02:00]`, 0],
  ['a summary written anew', BEFORE, 'Completely different words stand here now, about nothing of that.', 0],
  ['a word', BEFORE, BEFORE.replace('long', 'short'), 1],
  ['a word further down than it is shown', BEFORE.repeat(200), `${BEFORE.repeat(200)} Harborline`, 0],
  ['a word of a Chinese summary', CHINESE, CHINESE.replace('海港公司', '海湾公司'), 1],
])('whether a model is asked about %s', async (_, before, after, times) => {
  teach(null)
  await learnFromSummaryEdit(before, after)
  expect(requests.filter(({ route }) => route === IN_HOUSE)).toHaveLength(times)
})

test.each([
  ['no answer', { status: 503 }],
  ['nonsense', saying({ terms: 'Harborline', preference: ['Keep it short.'] })],
  ['the question said again', saying({ preference: { name: 'kebab-case-3-5-words', rule: 'one sentence' } })],
  ['too short a rule', saying({ preference: { name: 'short', rule: 'Shorter' } })],
])('learns nothing from %s', async (_, reply) => {
  answer(IN_HOUSE, reply)
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  await learnFromSummaryEdit(BEFORE, AFTER)
  expect(JSON.stringify(warn.mock.calls)).not.toContain('Maya')
  warn.mockRestore()
  expect([vocabularyItems(), await loadMemories()]).toEqual([[], []])
})

test('a rule that the user had forgotten keeps no other from being learned', async () => {
  teach({ name: 'keep-it-short', rule: 'Keep it short.' })
  await learnFromSummaryEdit(BEFORE, AFTER)
  await deleteMemory('summary-style-keep-it-short', 'user')
  await learnFromSummaryEdit(BEFORE, AFTER)
  expect(await lessons()).toEqual([])
  teach({ name: 'keep-it-formal', rule: 'Keep it formal.' })
  await learnFromSummaryEdit(BEFORE, AFTER)
  teach({ name: '正式', rule: '请用正式的语气来写。' })
  await learnFromSummaryEdit(BEFORE, AFTER)
  expect((await lessons()).sort()).toEqual(
    [
      ['summary-style-keep-it-formal', 'Keep it formal.'],
      [`summary-style-${Date.now().toString(36)}`, '请用正式的语气来写。'],
    ].sort(),
  )
})

test('two rules that a model gave the same name both stay', async () => {
  for (const rule of ['Be short.', 'Name the guests in a short list.']) {
    teach({ name: 'length', rule })
    await learnFromSummaryEdit(BEFORE, AFTER)
  }
  expect((await lessons()).sort()).toEqual([
    ['summary-style-length', 'Be short.'],
    ['summary-style-length-2', 'Name the guests in a short list.'],
  ])
})

test('a rule that is taught again is the newest, not one more', async () => {
  const days = [29, 30, 31].map((day) => new Date(2026, 9, day, 15))
  const rules = ['Keep summaries short.', 'Put tasks first.', 'Keep the summaries short.']
  for (const [at, rule] of rules.entries()) {
    vi.setSystemTime(days[at]!)
    teach({ name: `rule-${at}`, rule })
    await learnFromSummaryEdit(BEFORE, AFTER)
  }
  expect(await lessons()).toEqual([
    ['summary-style-rule-0', 'Keep the summaries short.'],
    ['summary-style-rule-1', 'Put tasks first.'],
  ])
})

test('the newest rules go into the prompt, as many as there is room for', async () => {
  expect(await summaryStyleBlock()).toBe('')
  const lengths = [300, 150, 100, 40]
  for (const [age, length] of lengths.entries()) {
    const body = `${'x'.repeat(length)}\nLearned.`
    await saveMemory({ name: `summary-style-${length}`, body, date: Date.now() - age * 60_000 })
  }
  await saveMemory({ name: 'tea', body: 'Oolong' })
  const [, , head, ...rules] = (await summaryStyleBlock()).split('\n')
  expect(head).toMatch(/^THIS USER'S SUMMARY PREFERENCES/)
  expect(rules.map((rule) => rule.length - 2)).toEqual([300, 150, 40])
})
