import { expect, test } from 'vitest'
import { withUsualMarks } from './loose-marks.ts'
import { textForOthers } from './own-notes.ts'

test.each([
  'At most 15% [notes]',
  'At most 15%. [@Notes]',
  'At most 15% [@notes].',
  'At most 15% (@notes)',
  'At most 15% (notes) [@04:50]',
  'At most 15% [@notes, @04:50]',
  'At most 15% [@04:50, @notes]',
  'At most 15% [@04:50] [from Leo’s notes]',
  'At most 15% **[notes]**',
  '**At most 15% [MY NOTES]**.',
  '**Discount (notes)**: at most 15%',
  '[From notes] At most 15% [@04:50]',
  'At most 15% [notes] for each customer [@04:50]',
  'At most 15% (from my notes)',
  'At most 15% (only in the user’s own notes)',
  'At most 15% (source: MY NOTES)',
  'At most 15% (Leo Brandt’s notes)',
  'At most 15% (notes only)',
  'At most 15% (according to your notes; not discussed) [@04:50]',
  'At most 15% {notes}',
  'At most 15% @notes',
  'Höchstens 15 % [Notizen]',
  'Höchstens 15 % (aus meinen Notizen)',
  'Höchstens 15 % (Quelle: eigene Notizen)',
  'Höchstens 15 % [@Leos Aufzeichnungen]',
  '最多 15%【笔记】',
  '最多 15%（来自我的笔记）。',
  '最多 15%（仅见于笔记，会上未提）',
  '最多 15% [@备注]',
  '最多 15%（备注）',
])('others don’t get a point whose mark is written in another way: %s', (point) => {
  const summary = `## Price\n\n- ${point}\n- Send the offer [@01:10]`
  expect(textForOthers(withUsualMarks(summary))).toBe('## Price\n\n- Send the offer')
  expect(textForOthers(withUsualMarks(`### ${point}\n- Up\n### Offer`))).toBe('### Offer')
})

test.each([
  'Start in May [tentative]',
  'Start in May (tentative) [@01:10]',
  '五月开始（暂定） [@01:10]',
  '价格十四欧元（备注：不含运费）',
  'Publish the changes (release notes) in May',
  'Ann sends the price list (incl. delivery notes) on Monday [@01:10]',
  'Ann brings the draft [notes from Suzhou] along [@01:10]',
  'Read [the notes](https://a.example/notes) [@01:10]',
  'Write to me@notes.example (Ann) [@01:10]',
  'Send the notes [@01:10]',
  'Ask @Bo (@Ann) [1:02]',
  'Floor price [@01:10] [@internal]',
])('other words in brackets stay a part of the point: %s', (point) => {
  expect(withUsualMarks(`- ${point}\n- Next`)).toBe(`- ${point}\n- Next`)
})

test('brackets with more than the mark stay for the user', () => {
  expect(withUsualMarks('- Publish the changes (release notes)')).toBe(
    '- Publish the changes (release notes) [@notes]',
  )
  expect(withUsualMarks('- Floor price 【@Internal】')).toBe('- Floor price [@internal]')
})
