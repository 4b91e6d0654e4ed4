import { existsSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { createMeetingPage } from './meeting-page.ts'
import { writeScreenTextOnPage } from './meeting-page-blocks.ts'
import { writeSummaryOnPage } from './summary/summary-block.ts'

useFreshHome()

const ID = '2026-09-16/10-00-00_phone-test'
const PAGE = 'wiki/work/raw/meetings/10-00-00_phone-test.md'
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

test('a meeting from the phone gets its page, only once', async () => {
  storeMeeting(
    ID,
    { title: 'A "phone"\n\\ test', mode: 'ios', wiki: 'work', language: 'zh-Hans', ended_at: 'soon"\nx: 1' },
    { 'transcript.md': '# Phone test\n\n## Room  _(00:02 – 00:09)_\n\nHi\n\n' },
  )
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-10-01T08:00:00.000Z') })
  expect(await createMeetingPage(ID)).toBe(true)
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
  expect(await createMeetingPage(ID)).toBe(false)
  expect(await createMeetingPage('2026-09-16/11-00-00_gone')).toBe(false)
})

test('a wrong wiki in a record can’t put the page outside the wikis', async () => {
  storeMeeting(ID, { wiki: '../../outside' })
  expect(await createMeetingPage(ID)).toBe(false)
  expect(existsSync(dataPath('..', 'outside'))).toBe(false)
})

test.each([
  ['below the heading', '---\na: b\n---\n# Sync\n\nText\n', `---\na: b\n---\n# Sync\n\n${BLOCK}\n\n\nText\n`],
  ['below the properties', '---\n# note\n---\nText\n', `---\n# note\n---\n\n\n${BLOCK}\nText\n`],
  ['at the start', 'Text\n', `\n\n${BLOCK}\nText\n`],
  [
    'in place of the one by the local service',
    '# Sync\n<!-- ombrel:meeting-summary -->\nold\n<!-- /ombrel:meeting-summary -->\nText\n',
    `# Sync\n${BLOCK}\nText\n`,
  ],
])('the summary is written %s', async (_, page, changed) => {
  storeMeeting(ID, { wiki: 'work' })
  writeData(PAGE, page)
  expect(await writeSummaryOnPage(ID, summary)).toBe(true)
  expect(readData(PAGE)).toBe(changed)
  expect(await writeSummaryOnPage(ID, summary)).toBe(false)
  expect(await writeSummaryOnPage(ID, { ...summary, summary: ' ' })).toBe(false)
})

test('what the user has corrected on the page of an earlier version stays, and its marks become comments', async () => {
  storeMeeting(ID, { wiki: 'work' })
  writeData(PAGE, '# Sync')
  const before = { ...summary, summary: '- Price up\n\n- Start in May\n\n- Ask for a raise [@notes]' }
  await writeSummaryOnPage(ID, before)
  const copy = `data/note-taking/${ID}/page-summary.md`
  for (const file of [PAGE, copy]) writeData(file, readData(file).replace('<!--[@notes]-->', '[@notes]'))
  writeData(PAGE, readData(PAGE).replace('May', 'June'))
  const after = { ...before, summary: before.summary.replace('up', 'down') }
  await writeSummaryOnPage(ID, after, { edited: before })
  expect(readData(PAGE)).toContain('- Price down\n\n- Start in June\n\n- Ask for a raise <!--[@notes]-->')
})

test('a summary and a screen text that are written at once are both on the page', async () => {
  storeMeeting(ID, { wiki: 'work' })
  writeData(PAGE, '# Sync')
  await Promise.all([writeSummaryOnPage(ID, summary), writeScreenTextOnPage(ID, 'Main')])
  expect(readData(PAGE)).toContain(BLOCK)
  expect(readData(PAGE)).toContain('Main')
})

test('the screen text is written at the end of the page, and a new one replaces it there', async () => {
  storeMeeting(ID, { wiki: 'work' })
  expect(await writeScreenTextOnPage(ID, 'Main Delivery')).toBe(false)
  writeData(PAGE, '# Sync\n\nText\n\n\n')
  const block = (text: string) =>
    `<!-- ombrel:screen-text:start -->\n## On screen\n\n${text}\n<!-- ombrel:screen-text:end -->`
  expect(await writeScreenTextOnPage(ID, '# On screen\n\nCosts $1\n')).toBe(true)
  expect(readData(PAGE)).toBe(`# Sync\n\nText\n\n${block('Costs $1')}\n`)
  expect(await writeScreenTextOnPage(ID, 'Costs $1')).toBe(false)
  writeData(PAGE, `${readData(PAGE)}After`)
  expect(await writeScreenTextOnPage(ID, 'Costs $2')).toBe(true)
  expect(readData(PAGE)).toBe(`# Sync\n\nText\n\n${block('Costs $2')}\nAfter`)
  expect(await writeScreenTextOnPage(ID, '# On screen  \n')).toBe(false)
  await expect(writeScreenTextOnPage('../x', 'x')).rejects.toThrow('unsafe session id')
})
