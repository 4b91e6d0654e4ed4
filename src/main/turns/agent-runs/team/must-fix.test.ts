/*
 * Checks `countBlocking` with reviews in English and Chinese whose headings, bullets and ways of
 * saying "none" differ.
 */
import { expect, test } from 'vitest'
import { countBlocking } from './must-fix.ts'

// The expected number comes first because it fills the title. Details further to the right don't
// count: "1. the loop" with two points indented by three spaces is one item. Words like "None of
// the inputs are checked" look like an empty section but are an item.
test.each([
  [
    2,
    '## 必须改 / Must fix\n- a.ts:12 no check\n- b.ts:40 wrong unit\n\n## 建议 / Suggestions\n- shorter names',
  ],
  [0, '**必须改 / Must fix**\n无 / none\n**建议**\n- a\n- b'],
  [1, 'Must fix:\n1. the retry loop never stops\nSuggestions:\n- none'],
  [0, 'Looks good overall, two suggestions below.\n- a\n- b'],
  [0, '## 必须改\n- 没有'],
  [0, '## 必须改 / Must fix\n没有必须改的。'],
  [1, '## Must fix\n1. the loop\n   - detail a\n   - detail b\n## Suggestions'],
  [0, '## Must fix\nNothing blocking here.'],
  [1, '## 必须改\n- 无效的输入没有校验'],
  [2, '## Must fix\n- None of the inputs are checked\n- 没有 null 检查\n\n---\n## Questions'],
  [2, '## Must fix\n- Question marks are lost\n- b'],
  [2, '## 必须改 / Must fix\n  - a\n    - detail\n  - b\n## 建议'],
  [2, '## 必须改 / Must fix\nsrc/a.ts:12 wrong unit\n**b.ts** crashes\n\n## 建议\n无'],
  [0, 'There is nothing blocking here.\n- The names are good\n- So are the tests'],
  [0, '## Must fix\nNone found.\n- a'],
])('counts %i items that must be fixed', (count, review) => {
  expect(countBlocking(review)).toBe(count)
})
