/*
 * Checks how anchors are removed from a summary, that the key of an action item doesn't depend on
 * its anchor, and how the key points are moved to the front.
 */
import { expect, test } from 'vitest'
import { itemKey } from './action-key.ts'
import { keyPointsFirst, stripAnchors, stripMoments } from './summary-anchors.ts'

test('anchors can be removed, with or without the mark of what only the user’s notes say, and other brackets stay', () => {
  const summary = '- Beta locked for Oct 14 [@12:03]\n- Budget frozen\n  [@1:02:10]\n- See [@123:00] and [1]'
  expect(stripAnchors(summary)).toBe('- Beta locked for Oct 14\n- Budget frozen\n- See [@123:00] and [1]')
  expect(stripMoments(`${summary}\n- Call Bo [@notes]`)).toBe(`${stripAnchors(summary)}\n- Call Bo [@notes]`)
})

test('an action item keeps its key when only its anchor changes', () => {
  // The literal value pins the way keys are computed: a change to it fails here even if keys still
  // agree with each other.
  expect(itemKey('abc')).toBe('1a47e90b')
  expect(itemKey(' abc [@12:03]')).toBe('1a47e90b')
  expect(itemKey('发合同')).not.toBe(itemKey('发报价'))
})

// "### Key points" has three signs, so it begins no section and moves along with the one around
// it. In the last case, the text of the recap becomes the preamble once its heading is gone, and
// so stays in front.
test.each([
  [
    'from the middle, with one blank line between sections',
    '## By person\n- Ann [@00:01]\n\n\n## Key Discussion Points\n- b\n### Key points\n- c\n\n## Decisions\n- d\n\n',
    '## Key Discussion Points\n- b\n### Key points\n- c\n\n## By person\n- Ann [@00:01]\n\n## Decisions\n- d',
  ],
  ['in Chinese', '## 按人\n- a\n## 关键讨论点：\n- b', '## 关键讨论点：\n- b\n\n## 按人\n- a'],
  [
    'in two languages',
    '## 決定事項 / Decisions\n- a\n## 主な議論点 / Key Discussion Points\n- b',
    '## 主な議論点 / Key Discussion Points\n- b\n\n## 決定事項 / Decisions\n- a',
  ],
  [
    'under a recap that loses its heading',
    '\n## Quick recap\nWe met.\n## Decisions\n- a\n## Key points\n- b',
    '\nWe met.\n\n## Key points\n- b\n\n## Decisions\n- a',
  ],
])('the key points come first: %s', (_, summary, expected) => {
  expect(keyPointsFirst(summary)).toBe(expected)
})

test('a summary that is already in order stays as it is, including its blank lines', () => {
  const summaries = [
    'We met.\n\n\n## Key Discussion Points\n- a\n## Decisions\n- b\n\n',
    'Only a recap.\n',
    'Intro\n## 快速回顾\nlater',
  ]
  for (const summary of summaries) expect(keyPointsFirst(summary)).toBe(summary)
  // Even when the order is right, a recap heading at the very top is removed. In "Intro\n## 快速回顾"
  // it stays, since other text comes before it.
  expect(keyPointsFirst('## 快速回顾\nWe met.\n\n## Key Discussion Points\n- a\n')).toBe(
    'We met.\n\n## Key Discussion Points\n- a\n',
  )
})
