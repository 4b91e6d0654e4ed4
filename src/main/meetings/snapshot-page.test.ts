/*
 * Checks the wiki page of a meeting: how it is first made from the stored record and transcript,
 * and how the summary and the screen text are then put into it. The tests compare whole pages
 * where blank lines and position matter. The writers return true only when the page changed, so
 * repeated calls are checked for false.
 */
import { existsSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { writeSnapshotScreenText, writeSnapshotSummary } from './snapshot-blocks.ts'
import { ensureSnapshotFromFolder } from './snapshot-page.ts'

useFreshHome()

const ID = '2026-09-16/10-00-00_phone-test'
const PAGE = 'wiki/work/raw/meetings/10-00-00_phone-test.md'
/**
 * The anchors must not reach the page, and the two empty lists must leave no heading there. `$&`
 * shows that text goes in literally: in a replacement string it would stand for the match.
 */
const summary = {
  summary: 'Pricing & costs. [@00:10]',
  actionItems: ['Call the $& bank [@00:20]'],
  waitingOn: [],
  followUps: [],
}
const BLOCK = `<!-- ombrel:meeting-summary:start -->

## Summary

Pricing & costs.

## Action Items

- Call the $& bank

<!-- ombrel:meeting-summary:end -->`

test('a meeting of the phone gets its page once', async () => {
  // The title's line break becomes a space and its quotes are escaped, or the front matter would
  // break. `ended_at` holds no proper time, so the page gets the current time instead, which the
  // fixed clock makes predictable.
  storeMeeting(
    ID,
    { title: 'A "phone"\n\\ test', mode: 'ios', wiki: 'work', language: 'zh-Hans', ended_at: 'soon"\nx: 1' },
    { 'transcript.md': '# Phone test\n\n## Room  _(00:02 – 00:09)_\n\nHi\n\n' },
  )
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-10-01T08:00:00.000Z') })
  expect(await ensureSnapshotFromFolder(ID)).toBe(true)
  vi.useRealTimers()
  expect(readData(PAGE)).toBe(`---
title: "A \\"phone\\" \\\\ test"
type: meeting
source: iphone
session_id: 10-00-00_phone-test
language: zh-Hans
started_at: "2026-09-16T10:00:00.000Z"
ended_at: "2026-10-01T08:00:00.000Z"
snapshotted_at: 2026-10-01T08:00:00.000Z
tags: [meeting]
---

# A "phone" \\ test

## Transcript

# Phone test

## Room  _(00:02 – 00:09)_

Hi
`)
  expect(await ensureSnapshotFromFolder(ID)).toBe(false)
  expect(await ensureSnapshotFromFolder('2026-09-16/11-00-00_gone')).toBe(false)
})

test('a record cannot lead its page out of the wikis', async () => {
  // From the `wiki` folder this name leads to a place beside the data folder, which is where the
  // last check looks.
  storeMeeting(ID, { wiki: '../../outside' })
  expect(await ensureSnapshotFromFolder(ID)).toBe(false)
  expect(existsSync(dataPath('..', 'outside'))).toBe(false)
})

// In the second case `# note` belongs to the front matter and must not be taken for the page's
// heading.
test.each([
  ['under the heading', '---\na: b\n---\n# Sync\n\nText\n', `---\na: b\n---\n# Sync\n\n${BLOCK}\n\n\nText\n`],
  ['under the front matter', '---\n# note\n---\nText\n', `---\n# note\n---\n\n\n${BLOCK}\nText\n`],
  ['at the start', 'Text\n', `\n\n${BLOCK}\nText\n`],
  [
    'in the place of the service’s own',
    '# Sync\n<!-- ombrel:meeting-summary -->\nold\n<!-- /ombrel:meeting-summary -->\nText\n',
    `# Sync\n${BLOCK}\nText\n`,
  ],
])('the summary stands %s', async (_, page, changed) => {
  storeMeeting(ID, { wiki: 'work' })
  writeData(PAGE, page)
  expect(await writeSnapshotSummary(ID, summary)).toBe(true)
  expect(readData(PAGE)).toBe(changed)
  expect(await writeSnapshotSummary(ID, summary)).toBe(false)
  expect(await writeSnapshotSummary(ID, { ...summary, summary: ' ' })).toBe(false)
})

test('summary and screen text reach the page together', async () => {
  storeMeeting(ID, { wiki: 'work' })
  writeData(PAGE, '# Sync')
  // Neither call waits for the other. If one kept a page it had read while the other wrote, its
  // own write would lose the other block.
  await Promise.all([writeSnapshotSummary(ID, summary), writeSnapshotScreenText(ID, 'Main')])
  expect(readData(PAGE)).toContain(BLOCK)
  expect(readData(PAGE)).toContain('Main')
})

test('the text of the screen stands at the end and is replaced in its place', async () => {
  storeMeeting(ID, { wiki: 'work' })
  expect(await writeSnapshotScreenText(ID, 'Main Delivery')).toBe(false)
  writeData(PAGE, '# Sync\n\nText\n\n\n')
  const block = (text: string) =>
    `<!-- ombrel:screen-text:start -->\n## On screen\n\n${text}\n<!-- ombrel:screen-text:end -->`
  expect(await writeSnapshotScreenText(ID, '# On screen\n\nCosts $1\n')).toBe(true)
  expect(readData(PAGE)).toBe(`# Sync\n\nText\n\n${block('Costs $1')}\n`)
  expect(await writeSnapshotScreenText(ID, 'Costs $1')).toBe(false)
  // With text after it, the block is no longer at the end, so this tells replacing in place from
  // removing and appending.
  writeData(PAGE, `${readData(PAGE)}After`)
  expect(await writeSnapshotScreenText(ID, 'Costs $2')).toBe(true)
  expect(readData(PAGE)).toBe(`# Sync\n\nText\n\n${block('Costs $2')}\nAfter`)
  expect(await writeSnapshotScreenText(ID, '# On screen  \n')).toBe(false)
  await expect(writeSnapshotScreenText('../x', 'x')).rejects.toThrow('unsafe session id')
})
