/*
 * Compares whole page texts before and after the layout functions run, so a lost paragraph or an
 * extra blank line fails a test. Pages are plain strings and nothing touches the disk. Rebuilding
 * goes through one helper with a fixed name, kind and time, which makes the verification line
 * predictable. Later tests add log entries, merge two pages, add aliases and read names.
 */
import { expect, test } from 'vitest'
import {
  displayName,
  mergePages,
  newEntityPage,
  rebuildEntityPage,
  withAlias,
  withEntry,
} from './entity-layout.ts'

const ann = { name: 'Ann Lee', kind: 'person', verifiedAt: new Date('2026-03-02T03:00:00Z') }
const STAMP = 'last_verified: 2026-03-02T03:00:00.000Z'
const rebuilt = (page: string, current = '- New [[Sync]]', history?: string) =>
  rebuildEntityPage(page, { ...ann, current, history })

/**
 * "current" is in lower case because titles are matched without regard to case. The dated line
 * under "Contact" has no " — " after its date and must stay there, and "Likes tea." is log text
 * that belongs to no indented entry.
 */
const FULL = `---
title: "Ann Lee"
tags: [person, vip]
aliases: [安]
last_verified: 2026-01-01T00:00:00.000Z
phone: 12
---

# Ann Lee

Runs the harbor.

## current

- Old

## Contact

- 2026-01-05: new number
  ask first

## History

- 2025-12-01: older

## Log

- 2026-01-01 — Kickoff
  She was late.
Likes tea.
`

test('rebuilding a page replaces "Current" and "History" and keeps everything else', () => {
  const page = FULL.replace(/last_verified.*/, STAMP).replace(
    '## current\n\n- Old',
    '## Current\n\n- New [[Sync]]',
  )
  expect(rebuilt(FULL)).toBe(page)
  expect(rebuilt(FULL, '- New [[Sync]]', '- Until May [[Sync]]')).toBe(
    page.replace('- 2025-12-01: older', '- Until May [[Sync]]'),
  )
  // A second rebuild with the same input must change nothing, or pages would grow each time.
  expect(rebuilt(page)).toBe(page)
})

test('rebuilding a page without a log moves its lines about meetings into a new log', () => {
  const log = '## Log\n\n- 2026-01-01 — Kickoff\n- 2026-01-08 — Sync: Fine\n'
  const head = `---\ntags: [person]\n${STAMP}\n---\n\n# Ann Lee\n\n`
  // A new page has its entries above any section, below "Meetings with Ann Lee:". That sentence
  // has to go along with them.
  const simple = newEntityPage('person', 'Ann Lee', ['- 2026-01-01 — Kickoff', '- 2026-01-08 — Sync: Fine'])
  expect(rebuilt(simple)).toBe(`${head}## Current\n\n- New [[Sync]]\n\n${log}`)

  const milestones = '## Milestones\n\n- 2026-02-01: launch\n  with a party'
  // The last section mixes both kinds of dated lines. "2026-02-01: launch" stays with its indented
  // line, while "2026-01-08 — Sync: Fine" has the form of a meeting entry and moves.
  const added = `# Ann Lee\n\n- 2026-01-01 — Kickoff\n\n${milestones}\n- 2026-01-08 — Sync: Fine\n`
  expect(rebuilt(added, '- New', '- Old')).toBe(
    `${head}## Current\n\n- New\n\n## History\n\n- Old\n\n${milestones}\n\n${log}`,
  )
  // The page's own heading wins over the name in the update, and text above it moves below. The
  // empty log still gets its heading.
  expect(rebuilt('Above.\n\n# Ann\n\nBelow.')).toBe(
    `${head.replace('Ann Lee', 'Ann')}Above.\n\nBelow.\n\n## Current\n\n- New [[Sync]]\n\n## Log\n\n`,
  )
})

test('rebuilding a page loses no text when sections occur twice or in an unusual order', () => {
  const twice =
    '# Ann Lee\n\nMeetings about the boat, see:\n\nLog\n\n## Log\n\n- 2026-01-01 — A\n\n## History\n\n- B\n'
  // Repeated sections join at the place of the first one, with a blank line between their texts.
  // "History" therefore stays above "Current", and only the log moves to the end.
  const page = rebuilt(
    `${twice}\n## log\n\n- 2026-01-02 — C\n\n## History\n\n- D\n\n## Current\n\n## Current\n`,
  )
  expect(page.slice(page.indexOf('# Ann'))).toBe(`# Ann Lee

Meetings about the boat, see:

Log

## History

- B

- D

## Current

- New [[Sync]]

## Log

- 2026-01-01 — A

- 2026-01-02 — C
`)
})

test('a new entry is added to the end of the log, wherever the log is', () => {
  expect(withEntry('# Ann', '- x')).toBe('# Ann\n- x\n')
  expect(withEntry('# Ann\n\n## Contact\n\nMail', '- x')).toBe(
    '# Ann\n\n## Contact\n\nMail\n\n## Log\n\n- x\n',
  )
  expect(withEntry('# Ann\n\n## Log\n\n- a\n', '- x')).toBe('# Ann\n\n## Log\n\n- a\n- x\n')
  // The added line must get "\r\n" as well, like the rest of the page.
  expect(withEntry('# Ann\r\n\r\n## Log\r\n- a\r\n', '- x')).toBe('# Ann\r\n\r\n## Log\r\n- a\r\n- x\r\n')
  expect(withEntry('## Log\n\n- a\n\n## Contact\n\nMail\n', '- x')).toBe(
    '## Log\n\n- a\n- x\n\n## Contact\n\nMail\n',
  )
})

test('merging two pages keeps the sections, properties and log entries of both', () => {
  const other = `---
title: Ann Li
tags: [vip, sailor]
aliases:
  - Anni
born: >
  in May

  or June
---

# Ann Li

Runs the harbor.

Sails.

## Contact

Mail

## Family

Two sons

## Log

- 2025-12-24 — Party
- 2026-01-01 — Kickoff
  She was late.
Likes tea.
- 2026-02-01 — Review
`
  // "Likes tea." is not indented, but a merged log is split only before dated items, so it travels
  // with the "Kickoff" entry and that entry is recognised as equal.
  const page = mergePages(FULL, other)
  expect(page).toMatch(/^---\ntitle: "Ann Lee"\ntags: \[person, vip, sailor\]\naliases: \[安, Anni\]\n/)
  expect(page).toContain('phone: 12\nborn: >\n  in May\n\n  or June\n---\n')
  expect(page).toContain('Runs the harbor.\n\nSails.\n\n## current')
  expect(page).toContain('ask first\n\nMail\n\n## History')
  expect(page.split('Two sons\n\n')[1]).toBe(`## Log

- 2025-12-24 — Party
- 2026-01-01 — Kickoff
  She was late.
Likes tea.
- 2026-02-01 — Review
`)
})

// The third page already has the alias in lower case and stays as it is. The second keeps its list
// form.
test.each([
  ['# Ann', '---\naliases: [O Neil, Jr]\n---\n\n# Ann'],
  [
    '---\naliases:\n  - "A"\n  - B\nx: 1\n---\n# Ann',
    '---\naliases:\n  - "A"\n  - B\n  - O Neil Jr\nx: 1\n---\n# Ann',
  ],
  ['---\naliases: [o neil jr]\n---\n', '---\naliases: [o neil jr]\n---\n'],
  ['---\n---\n', '---\naliases: [O Neil Jr]\n---\n'],
])('an alias is added to the page %j', (page, expected) => {
  // Commas, brackets and line breaks become single spaces, so the alias is "O Neil Jr". The
  // replacement brings the first row's expected text into that form.
  expect(withAlias(page, 'O Neil,\n[Jr]')).toBe(expected.replace('O Neil, Jr', 'O Neil Jr'))
})

// The title property wins over the heading, and full-width brackets count too. In "# C# #" only
// the last "#" goes, since a space stands before it.
test.each([
  ['# Ann Lee (Acme)', 'Ann Lee'],
  ['---\ntitle: "Ann (Acme)"\n---\n# Bo', 'Ann'],
  ['# 李安（客户）', '李安'],
  ['# C# #', 'C#'],
  ['text', ''],
])('the name in the page %j is %j', (page, name) => {
  expect(displayName(page)).toBe(name)
})
