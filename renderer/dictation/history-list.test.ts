/*
 * Checks how past dictations are filtered, searched and grouped by day, with four made-up entries
 * listed from the newest to the oldest.
 */
import { expect, test } from 'vitest'
import type { DictationHistoryEntry } from '../../src/shared/contract/history.ts'
import { installFakeCore } from '../testing/fake-core.ts'

installFakeCore({})
const { findEntries } = await import('./history-list.ts')

const DAY_MS = 24 * 60 * 60 * 1000
/**
 * Whole days are subtracted from the present time, so the entries keep their distance from today
 * whenever the test runs.
 */
const entry = (id: string, daysAgo: number, changes: Partial<DictationHistoryEntry>) => ({
  id,
  ts: Date.now() - daysAgo * DAY_MS,
  mode: 'fix' as const,
  raw: '',
  result: '',
  status: 'ok' as const,
  ...changes,
})
const entries = [
  entry('a', 0, { raw: 'send the OFFER', result: 'Send the offer.' }),
  entry('b', 0, { mode: 'translate', raw: '报价', result: 'The offer' }),
  entry('c', 1, { mode: 'ask', raw: 'who is Mia', result: 'Your lead.' }),
  entry('d', 400, {}),
]

test.each([
  ['all' as const, '', [['a', 'b'], ['c'], ['d']]],
  ['all' as const, ' offer ', [['a', 'b']]],
  ['fix' as const, 'offer', [['a']]],
  ['ask' as const, 'mia', [['c']]],
  ['translate' as const, 'mia', []],
])(
  'the history shows only entries that match, grouped by day: filter "%s", search "%s"',
  (filter, query, expected) => {
    const days: string[][] = []
    // Only the first entry of a day carries a `day`, so each one opens a new group. An entry
    // without it joins the last group.
    for (const { entry, day } of findEntries(entries, filter, query, 'en')) {
      if (day) days.push([])
      days.at(-1)!.push(entry.id)
    }
    expect(days).toEqual(expected)
  },
)
