import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { isOutdated } from './outdated.ts'
import { tooShortToSummarize } from './too-short.ts'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-02T12:00:00Z') }))
afterEach(() => void vi.useRealTimers())

const at = (time: string) => ({ generatedAt: `2026-12-02T${time}Z` })

test.each<[string, boolean, object]>([
  ['written half a minute before the end', false, { summary: 'A', ...at('11:29:30') }],
  ['written two minutes before the end', true, { summary: 'A', ...at('11:28:00') }],
  ['edited before the end', false, { summary: 'A', userEdited: true, ...at('11:00:00') }],
  ['without a text, and ten minutes old', true, { actionItems: ['Call'], ...at('11:50:00') }],
  ['without a text, and nine minutes old', false, { summary: ' ', ...at('11:51:00') }],
  ['without a text or a time', true, {}],
  ['without a time', false, { summary: 'A' }],
])('a summary %s is outdated: %s', (_, outdated, stored) => {
  const meeting = { endedAt: '2026-12-02T11:30:00Z', transcriptRaw: '', folder: '/nowhere' } as MeetingRecord
  expect(isOutdated(stored as Record<string, unknown>, meeting)).toBe(outdated)
})

const said = (text: string) => `# Sync\n\n_recorded by phone_\n\n## mic  _(00:01 – 00:09)_\n\n${text}\n`

test.each<[string, boolean, string, string]>([
  ['159 characters', true, 'x'.repeat(159), ''],
  ['160 characters', false, 'x'.repeat(160), ''],
  ['a quarter of it Chinese', true, 'x'.repeat(75) + '会'.repeat(25), ''],
  ['more than a quarter of it Chinese', false, 'x'.repeat(74) + '会'.repeat(26), ''],
  ['79 Korean characters', true, '회'.repeat(79), ''],
  ['notes of 39 characters', true, '', ` ${'n'.repeat(39)} `],
  ['notes of 40 characters', false, '', 'n'.repeat(40)],
])('whether too little was said with %s: %s', (_, tooShort, speech, notes) => {
  expect(tooShortToSummarize(said(speech), notes)).toBe(tooShort)
})
