/*
 * Checks how pages are grouped under headings and which rows of a long list are drawn. The
 * grouping tests share one small set of pages, spread over two wikis, and compare whole results,
 * so the order of groups and pages counts too.
 */
import { expect, test } from 'vitest'
import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { groupPages } from './page-groups.ts'
import { ROW_PX, rowsInView } from './rows-in-view.ts'

const page = (wiki: string, relPath: string, mtime: number, via?: WikiPageMeta['via']): WikiPageMeta => ({
  wiki,
  section: relPath.startsWith('raw/doc') ? 'raw/doc' : 'wiki',
  relPath,
  title: relPath,
  mtime,
  via,
})

/**
 * The two Ann pages differ in wiki and capitals, but names are compared in lower case. The page
 * with mtime 10 replaces this one with 9.
 */
const ANN_AT_WORK = page('work', 'wiki/people/ann.md', 9)
const SNAP = page('default', 'raw/doc/a.md', 8, 'snap')
const ANN = page('default', 'wiki/people/Ann.md', 10)
const NOTE = page('work', 'wiki/a.md', 6)
const OTHER_NOTE = page('default', 'wiki/a.md', 5)
const CLIP = page('work', 'raw/doc/c.md', 4, 'clipboard')
const PAGES = [ANN_AT_WORK, SNAP, ANN, NOTE, OTHER_NOTE, CLIP]

test('shows only the latest page of a person who has one in two wikis, but all notes', () => {
  expect(groupPages(PAGES, 'wiki', '*', 'en')).toEqual([
    { label: 'Inbox', pages: [SNAP, CLIP] },
    { label: 'People', pages: [ANN] },
    { label: 'Notes', pages: [NOTE, OTHER_NOTE] },
  ])
  // In a single space twins aren't dropped, so the older Ann page is back.
  expect(groupPages(PAGES, 'wiki', 'work', 'en').flatMap(({ pages }) => pages)).toEqual([
    CLIP,
    ANN_AT_WORK,
    NOTE,
  ])
})

test('shows captures of the common space in the Inbox of every space', () => {
  expect(groupPages(PAGES, 'docs', 'work', 'en')).toEqual([
    { label: 'Snaps', pages: [SNAP] },
    { label: 'Clipboard', pages: [CLIP] },
  ])
  // Only one kind of capture is left here, so the group has no heading.
  expect(groupPages(PAGES, 'docs', 'default', 'en')).toEqual([{ label: null, pages: [SNAP] }])
})

test('draws only the rows in view and those that the keyboard can reach', () => {
  // The places 10,000 and -1 lie outside the list and must be dropped.
  const rows = rowsInView(10_000, 0, { top: 5000 * ROW_PX, height: 800 }, [0, 7, 9999, 10_000, -1])
  expect(rows.length).toBeLessThan(50)
  expect(rows.slice(0, 2)).toEqual([0, 7])
  expect(rows.at(-1)).toBe(9999)
  expect(rows).toContain(5000)
  expect(rows).toContain(5017)
  expect(rowsInView(3, 90_000, { top: 0, height: 800 }, [])).toEqual([])
})
