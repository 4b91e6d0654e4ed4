/*
 * Checks which summary options come first for given spoken languages.
 */
import { expect, test } from 'vitest'
import { summaryOptions } from './languages.ts'

test('offers a summary in both spoken languages, and keeps listing an earlier choice that no longer fits', () => {
  const first = (main: string, extras: string[], summary = '') =>
    summaryOptions({ main, extras, summary }, 'en')
      .slice(0, 3)
      .map(({ label }) => label)
  expect(first('en', ['zh', 'ja'])).toEqual([
    'As spoken',
    'English + 简体中文, each point in both',
    'English',
  ])
  expect(first('zh', ['yue'])).toEqual(['As spoken', 'English', '简体中文'])
  // Without additional languages there is no pair, so the old choice goes in at index 1, with its
  // stored value as label.
  expect(first('en', [], 'en+ko')).toEqual(['As spoken', 'en+ko', 'English'])
})
