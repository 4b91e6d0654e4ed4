/*
 * Checks that kept versions of a summary are cut out of the notes, whether quoted or not.
 */
import { expect, test } from 'vitest'
import { quotedRevision, withoutRevisions } from './summary-revisions.ts'

/**
 * The blank line inside must be quoted as well, or the removal would stop there. "####" doesn't
 * start a new section.
 */
const OLD = '#### Decisions\n- Go [@00:10]\n\n- Stay [@notes]'

test.each([
  [
    'what the user has typed below it stays',
    `${quotedRevision(OLD)}\n\nCall Bo\n`,
    'Mine\n\nCall Bo\n\n## Later\n',
  ],
  ['versions that were kept without quotation marks go, too', `${OLD}\n\n`, 'Mine\n\n## Later\n'],
])('earlier versions of a summary are no notes: %s', (_, kept, notes) => {
  const section = `## Summary revisions\n\n### 2026-12-04\n\n${kept}`
  expect(withoutRevisions(`Mine\n\n${section}${kept.endsWith('\n\n') ? '' : '\n'}## Later\n`)).toBe(notes)
})
