/*
 * Checks the shortest page that `draftPage` accepts, with a canned model reply in place of a real
 * one.
 */
import { expect, test } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { draftPage } from './review-plan.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({})

// The sentences have 11 and 21 characters: 7 × 11 is 77, and 4 × 21 is 84, or 83 without the last
// space. The shorter text passes, so length alone can't be the measure.
test.each([
  ['a Chinese page of 77 characters is kept', '团队决定采用蓝色标志。'.repeat(7), true],
  ['an English page of 83 characters is too short', 'They agreed on blue. '.repeat(4), false],
])('%s', async (_, body, isKept) => {
  answer(IN_HOUSE, saying({ imports: [{ source: '[chat:1]', title: 'Logo', body }] }))
  const draft = await draftPage(
    '2026-11-30',
    ['chat:1', { label: 'a chat', day: '2026-11-30', text: '…' }],
    'zh',
  )
  expect(draft !== null).toBe(isKept)
})
