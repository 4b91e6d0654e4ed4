import { expect, test } from 'vitest'
import type { WikiPageMeta } from '../../src/shared/contract/wiki.ts'
import { categoryOf, displayTitle, inSegment, pageCaption, pageKind, viaOf } from './page-kinds.ts'

const NOON = new Date(2026, 8, 29, 12).getTime()

function page(relPath: string, more: Partial<WikiPageMeta> = {}): WikiPageMeta {
  const section = relPath.startsWith('raw/') ? relPath.split('/').slice(0, 2).join('/') : 'wiki'
  return { wiki: 'default', section, relPath, title: 'ann lee', mtime: NOON, ...more }
}

test.each([
  [page('raw/doc/a.md', { via: 'file', source: 'plan.pdf' }), 'Documents', 'Document', 'Sep 29 · plan.pdf'],
  [page('raw/doc/a.md', { via: 'snap' }), 'Inbox', 'Snap', 'Sep 29'],
  [page('raw/doc/a.md', { source: 'manual input' }), 'Documents', 'Document', 'Sep 29 · Pasted'],
  [page('raw/meetings/a.md'), 'Meetings', 'Meeting', 'Sep 29'],
  [page('raw/journal/2026-09-29.md'), 'Journal', 'Journal', 'Sep 29'],
  [page('wiki/People/ann-lee.md'), 'People', 'Person', 'Sep 29'],
  [page('wiki/entities/kestrel.md'), 'Projects', 'Entity', 'Sep 29'],
  [page('wiki/projects/meeting-room.md'), 'Projects', 'Project', 'Sep 29'],
  [page('wiki/pricing.md'), 'Notes', 'Note', 'Sep 29'],
  [page('wiki/pricing.md', { wiki: 'shared' }), 'Shared with me', 'Shared', 'Sep 29'],
])('names the kind of $relPath', (listed, category, kind, caption) => {
  expect([categoryOf(listed), pageKind(listed, 'en').label, pageCaption(listed, 'en')]).toEqual([
    category,
    kind,
    caption,
  ])
  expect(inSegment(listed, 'docs')).toBe(category === 'Inbox')
})

test('writes only the names of people and projects with capitals', () => {
  expect(displayTitle(page('wiki/people/ann-lee.md'))).toBe('Ann Lee')
  expect(displayTitle(page('wiki/people/ann.md', { title: 'Ann de Vries' }))).toBe('Ann de Vries')
  expect(displayTitle(page('wiki/note.md'))).toBe('ann lee')
  expect(viaOf(page('raw/doc/a.md', { source: 'https://example.com' }))).toBe('file')
})
