import { expect, test } from 'vitest'
import { summaryText } from './summary-text.ts'

test.each([
  ['  ## Key Discussion Points\n- a\n', '## Key Discussion Points\n- a'],
  [undefined, ''],
  ['## Key Discussion Points\n—\n## Decisions\n- —', ''],
  [{ Decisions: '—', Risks: [] }, ''],
  [
    { 'Key Discussion Points': ['a', ' b '], Decisions: '—', Open_Questions: ['c'] },
    '## Key Discussion Points\n\n- a\n- b\n\n## Decisions\n\n—\n\n## Open Questions\n\n- c',
  ],
  [
    [{ point: 'Price', context: 'was too\nhigh', done: false }, { title: 'Beta' }],
    '- Price — was too high\n- Beta',
  ],
  [{ Decisions: { hire_signal: 'Yes' } }, '## Decisions\n\n### hire signal\n\nYes'],
  [['a', ['b', 3], null], '- a\n  - b\n  - 3'],
  [{ a: { b: { c: { d: 'kept', e: { f: 'too deep' } } } } }, '## a\n\n### b\n\n#### c\n\n#### d\n\nkept'],
])('a summary that comes as %j is turned into Markdown', (value, markdown) => {
  expect(summaryText(value)).toBe(markdown)
})
