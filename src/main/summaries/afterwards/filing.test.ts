/*
 * Runs `fileSummary` on made-up model replies and then reads back what it has left on disk: pages,
 * journal, waiting projects and the inbox of planned work. The helper `file` sets the clock,
 * parses a reply and files it, so the order and the days of its calls are the history under test.
 * The id decides whether a call stands for a new meeting or for another summary of an earlier one.
 * Edits and deletions by the user are played by changing the files between calls.
 */
import { readdirSync, rmSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { readData, storeMeeting, writeData } from '../../../testing/stored-meeting.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { invalidateEntities } from '../../knowledge/people-and-projects/entities.ts'
import { vocabularyItems } from '../../knowledge/vocabulary.ts'
import { loadMemories } from '../../memory/memories.ts'
import { parseSummaryReply } from '../model/reply.ts'
import { fileSummary } from './filing.ts'
import { dropLinesOfDeleted } from './meeting-lines.ts'

useFreshHome()
useBareDesktop()
// Faking nothing but Date lets a test choose the day, while timers stay real and work that is
// still running can finish.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => {
  vi.useRealTimers()
  // Otherwise the follow-up mode stubbed in one test would still hold in the next ones, and their
  // calls would queue a second search, too.
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

const ID = '2026-03-01/09-00-00_sync'
/**
 * Gives a new id to each meeting that comes without one. With a repeated id, `meetingLine` would
 * take the summary for a rewrite, and the journal would get no further line.
 */
let filings = 0
const GATE = { name: 'Gate', kind: 'project' }

/** Files a summary on this day of March 2026, by default that of a new meeting. */
async function file(
  day: number,
  reply: Record<string, unknown>,
  { id = `${ID}-${++filings}`, title = 'Weekly sync', people = [''], startedAt = '' } = {},
) {
  // Months count from 0, so 2 is March. When `startedAt` is empty, the day of the line and the
  // 10:00 in the journal come from this clock.
  vi.setSystemTime(new Date(2026, 2, day, 10))
  const result = parseSummaryReply({ summary: 'All fine.', ...reply })!
  const meeting = { id, title, participants: people, startedAt }
  await fileSummary(meeting, 'The gate talks OAuth.', result)
}

const page = (path: string) => readData(`wiki/default/wiki/${path}`)
const candidates = () => JSON.parse(readData('wiki/.project-candidates.json'))

test('a second search for follow-ups is planned, unless follow-ups are off', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await file(2, {}, { id: ID })
  expect(() => readData('bot/inbox.json')).toThrow('ENOENT')
  vi.stubEnv('OMBREL_FOLLOWUPS', 'shadow')
  await file(2, {}, { id: ID })
  // The faked clock stands still between calls, so `Date.now()` is the same here as in
  // `findFollowUps`, and 180_000 is its 3 * 60_000 milliseconds.
  const events = [{ key: `meeting:${ID}`, payload: { id: ID }, notBefore: Date.now() + 180_000 }]
  expect(JSON.parse(readData('bot/inbox.json'))).toMatchObject({ events })
})

test('a person gets a page at their first meeting, and a line there for every further one', async () => {
  const summary = `Ana Ruiz and Tom agreed on the ${'very '.repeat(20)}long plan.\n\n## Decisions\n- Go [@01:10]`
  // Only Ana is left of these five: "You" and "我" mean the user, "?!" has neither a letter nor a
  // digit, and "Speaker 2" is a placeholder. The title "Untitled meeting" gives way to the one in
  // the reply.
  await file(
    2,
    { summary, title: 'Pilot plan' },
    { title: 'Untitled meeting', people: [' Ana Ruiz ', 'You', '我', '?!', 'Speaker 2'] },
  )
  // Without the newline at its end, the page shows whether the next line still starts on a line of
  // its own.
  writeData('wiki/default/wiki/people/ana-ruiz.md', page('people/ana-ruiz.md').trimEnd())
  await file(3, { summary: 'Go [@01:10]\nnow' }, { people: ['Ana Ruiz'] })
  expect(page('people/ana-ruiz.md')).toBe(`---
tags: [person]
---

# Ana Ruiz

Meetings with Ana Ruiz:

- 2026-03-02 — Pilot plan: ${summary.slice(0, 99)}…
- 2026-03-03 — Weekly sync: Go now
`)
  expect(readdirSync(dataPath('wiki/default/wiki/people'))).toEqual(['ana-ruiz.md'])
})

// A heading goes with all its words, so 要点 and 决定 are missing below. A list item loses just its
// mark, and the rest is joined with spaces.
test('the journal and the pages have the words of a summary without its headings and lists', async () => {
  await file(
    4,
    { summary: '## 要点\n\n- **预算**通过了\n- 周五再谈\n\n## 决定\n\n下周开始。' },
    { people: ['陈默'] },
  )
  const words = '预算通过了 周五再谈 下周开始。'
  expect(page('people/陈默.md')).toContain(`Weekly sync: ${words}\n`)
  expect(readData('wiki/default/raw/journal/2026-03-04.md')).toContain(`Weekly sync — ${words}\n`)
})

test('only the first eight people get a page, and names that are too long get none', async () => {
  // The list is cut to eight before names are checked, so the name of 41 characters, one over the
  // limit, still takes a place. That leaves seven places, for Lea 0 to Lea 6.
  const people = ['N'.repeat(41), ...Array.from({ length: 8 }, (_, index) => `Lea ${index}`)]
  await file(2, {}, { people })
  expect(page('people/lea-6.md')).toContain('# Lea 6')
  expect(() => page('people/lea-7.md')).toThrow('ENOENT')
  expect(() => page(`people/${'n'.repeat(41)}.md`)).toThrow('ENOENT')
})

// Both conditions of `isRecurring` are tried at their edge. Days 1 to 15 span exactly 14 days, and
// 1 to 14 only 13, until day 20 makes it 19. In the last case the span is long enough, but day 1
// counts once, which leaves two dates of the three needed.
test.each([
  { days: [1, 8, 15], hasPage: true },
  { days: [1, 8, 14], hasPage: false },
  { days: [1, 8, 14, 20], hasPage: true },
  { days: [1, 1, 15], hasPage: false },
])(
  'a project gets a page once it has come up three times over two weeks: $days',
  async ({ days, hasPage }) => {
    for (const day of days) await file(day, { entities: [GATE] })
    const lines = days.map((day) => `- 2026-03-${String(day).padStart(2, '0')} — Weekly sync: All fine.`)
    if (hasPage) {
      const head = '---\ntags: [project]\n---\n\n# Gate\n\nMeetings about Gate:\n\n'
      expect(page('projects/gate.md')).toBe(`${head}${lines.join('\n')}\n`)
      expect(candidates()).toEqual({})
    } else {
      // Characters 2 to 11 of a line are its date. Two meetings on one day share a date but keep a
      // line each.
      const dates = [...new Set(lines.map((line) => line.slice(2, 12)))]
      expect(candidates()).toEqual({ gate: { kind: 'project', dates, lines } })
    }
  },
)

test('for a project without a page yet, the last ten lines and its first kind are kept', async () => {
  // All twelve filings fall on one day, so the project never gets a page and its lines pile up.
  // Filings 0 and 1 drop out, which leaves 2 to 11. The name matters as well: on an ordinary
  // object, looking up "constructor" would find the inherited function instead of nothing.
  for (let filing = 0; filing < 12; filing++) {
    await file(1, {
      summary: `Filing ${filing}`,
      entities: [{ name: 'Constructor', kind: filing ? '' : 'company' }],
    })
  }
  const { kind, lines } = candidates().constructor
  expect(kind).toBe('company')
  expect(lines.map((line: string) => line.slice(-2).trim())).toEqual([...'23456789', '10', '11'])
})

test('a project with a page gets a line there, and doesn’t count as waiting for one', async () => {
  writeData('wiki/default/wiki/projects/gate.md', '# Gate\n')
  // With an empty summary the line ends after the title, without a colon. Since `addToLog` finds
  // the page, `addToCandidate` is not called, and the file of waiting projects is never written.
  await file(1, { summary: '', remember: ['x'], entities: [GATE] })
  expect(page('projects/gate.md')).toBe('# Gate\n- 2026-03-01 — Weekly sync\n')
  expect(candidates).toThrow('ENOENT')
})

test('the page of a person is found after the user has renamed or moved it', async () => {
  const moved = 'wiki/work/wiki/people/ben.md'
  writeData(moved, '# Ben\n')
  writeData('wiki/default/wiki/people/ann-lee.md', '# Ann Chen\n')
  // Two pages claim the alias Tom, so it doesn't settle whose page is meant, and Tom gets one of
  // his own.
  for (const name of ['tom-lee', 'tom-kim'])
    writeData(`wiki/default/wiki/people/${name}.md`, `---\naliases: [Tom]\n---\n\n# ${name}\n`)
  // A later day than in all other tests, so that the pages are listed again.
  await file(25, {}, { people: ['Ben', 'Ann Chen', 'Tom'] })
  const line = '- 2026-03-25 — Weekly sync: All fine.\n'
  expect(readData(moved)).toBe(`# Ben\n${line}`)
  expect(page('people/ann-lee.md')).toBe(`# Ann Chen\n${line}`)
  expect(page('people/tom.md')).toContain(line)
  for (const slug of ['ben', 'ann-chen']) expect(() => page(`people/${slug}.md`)).toThrow('ENOENT')
})

test('pages keep their old file names, and names that used to share a file now have their own', async () => {
  writeData('wiki/default/wiki/people/र-म.md', '# राम\n')
  writeData('wiki/default/wiki/projects/c.md', '# C++\n')
  // The heading tells whose page it is, not the file name: रीमा gets a new page instead of a line
  // in र-म.md, and C# waits under c-sharp although there is a c.md.
  await file(1, { entities: [{ name: 'C++' }, { name: 'C#' }] }, { people: ['राम', 'रीमा'] })
  const line = '- 2026-03-01 — Weekly sync: All fine.'
  expect(page('people/र-म.md')).toBe(`# राम\n${line}\n`)
  expect(page('people/रीमा.md')).toContain(`# रीमा\n\nMeetings with रीमा:\n\n${line}\n`)
  expect(page('projects/c.md')).toBe(`# C++\n${line}\n`)
  expect(Object.keys(candidates())).toEqual(['c-sharp'])
})

test('a meeting gets a line in the journal of its day', async () => {
  await file(1, { summary: 'Go [@01:10]\n\nnow' })
  await file(1, { summary: '', remember: ['x'] }, { title: 'Pilot' })
  // This meeting went on past midnight.
  await file(2, { summary: 'y'.repeat(81) }, { startedAt: new Date(2026, 2, 1, 23, 30).toISOString() })
  // A gist in the journal has at most 80 characters, so 81 become 79 and the ellipsis. The last,
  // empty item stands for the newline at the end of the file.
  expect(readData('wiki/default/raw/journal/2026-03-01.md').split('\n').slice(-4)).toEqual([
    '- **10:00** — 🎙 Weekly sync — Go now',
    '- **10:00** — 🎙 Pilot',
    `- **23:30** — 🎙 Weekly sync — ${'y'.repeat(79)}…`,
    '',
  ])
})

test('the line of a new summary replaces that of the earlier one', async () => {
  writeData('wiki/default/wiki/projects/gate.md', '# Gate\n')
  const meeting = { id: ID, startedAt: new Date(2026, 2, 1, 9).toISOString(), people: ['Ana'] }
  const entities = [GATE, { name: 'Harbor' }]
  await file(1, { summary: 'Another.', entities }, { people: ['Ana'] })
  // `entries()` puts the index first, so runs 0, 1 and 2 are filed on days 1, 2 and 15. The lines
  // are dated by `startedAt`, so Harbor keeps a single date and gets no page. "Another." has the
  // same day and title, so only the stored key can tell which of the two lines to replace.
  for (const [run, day] of [1, 2, 15].entries()) await file(day, { summary: `Run ${run}`, entities }, meeting)
  const lines = '- 2026-03-01 — Weekly sync: Another.\n- 2026-03-01 — Weekly sync: Run 2\n'
  expect(page('people/ana.md').split('\n\n').at(-1)).toBe(lines)
  expect(page('projects/gate.md')).toBe(`# Gate\n${lines}`)
  expect(candidates().harbor).toMatchObject({ dates: ['2026-03-01'], lines: lines.trim().split('\n') })
  expect(readData('wiki/default/raw/journal/2026-03-01.md').match(/🎙/g)).toHaveLength(2)
  expect(() => readData('wiki/default/raw/journal/2026-03-02.md')).toThrow('ENOENT')
})

test('a line or a page that the user has deleted does not come back, nor does a deleted meeting on a new page', async () => {
  const meeting = { id: ID, people: ['Ana', 'Tom'] }
  await file(1, { summary: 'Draft.', entities: [GATE] }, meeting)
  writeData('wiki/default/wiki/people/ana.md', '# Ana\n')
  rmSync(dataPath('wiki/default/wiki/people/tom.md'))
  // This is a second summary of the same meeting. Ana's page is known to have had its line, so the
  // missing line is left out; Tom's page is known to have existed, so it isn't created again. Kim
  // has never had one and gets it.
  await file(1, { summary: 'Polished.', entities: [GATE] }, { ...meeting, people: ['Ana', 'Tom', 'Kim'] })
  expect(page('people/ana.md')).toBe('# Ana\n')
  expect(page('people/kim.md')).toContain('Polished.')
  await file(2, { summary: 'Next.' }, { people: ['Ana', 'Tom'] })
  expect(page('people/ana.md')).toBe('# Ana\n- 2026-03-02 — Weekly sync: Next.\n')
  expect(() => page('people/tom.md')).toThrow('ENOENT')

  // This removes the only line that waits for Gate, and so its date of March 1 as well. Counting
  // starts again on the 9th, and the page comes on the 23rd, 14 days later.
  await dropLinesOfDeleted(ID, {})
  for (const day of [9, 16, 23]) await file(day, { entities: [GATE] })
  expect(page('projects/gate.md')).toContain('2026-03-16 — ')
  expect(page('projects/gate.md')).not.toContain('Polished')
})

test('a deleted meeting is no longer mentioned, except where the user has written about it', async () => {
  const startedAt = '2026-03-01T09:00:00'
  const people = ['Ana', 'Tom', 'Kim']
  await file(1, { summary: 'The price.' }, { id: ID, title: 'Secret talks', people, startedAt })
  await file(1, { summary: 'The price.' }, { title: 'Open talks', people, startedAt })
  // A changed text gives the line another key than the one stored for the meeting, which is how
  // `dropLinesOfDeleted` tells that the user has written here.
  const tom = page('people/tom.md').replace('Secret talks: The price.', 'Secret talks: we agreed')
  writeData('wiki/default/wiki/people/tom.md', tom)

  // Lines are dropped from the pages that `listEntities` returns, so it has to list them again to
  // include those just created.
  invalidateEntities()
  await dropLinesOfDeleted(ID, { title: 'Secret talks', started_at: startedAt })
  for (const path of ['wiki/people/ana.md', 'wiki/people/kim.md', 'raw/journal/2026-03-01.md']) {
    expect(readData(`wiki/default/${path}`)).toContain('Open talks')
    expect(readData(`wiki/default/${path}`)).not.toContain('Secret talks')
  }
  expect(page('people/tom.md')).toBe(tom)
})

test('only words that were really said are added to the vocabulary', async () => {
  // `file` passes a transcript that mentions OAuth but not Kubernetes.
  await file(1, { vocabulary: ['OAuth', 'Kubernetes'] })
  expect(vocabularyItems().map(({ term }) => term)).toEqual(['OAuth'])
})

test('facts in a summary are remembered', async () => {
  const meeting = { id: '2026-03-02/09-00-00_sync', title: 'Sync', participants: [] }
  storeMeeting(meeting.id)
  await fileSummary(meeting, '', parseSummaryReply({ remember: ['Ana runs ops [@01:10]'] })!)
  // `fileSummary` starts `learnFacts` without waiting for it, so the fact may be stored only after
  // the call has returned.
  await vi.waitFor(async () => expect(await loadMemories()).toMatchObject([{ body: 'Ana runs ops' }]))
})

test('when one page can’t be written, the others still get their line', async () => {
  // This turns ana.md into a folder, and the next line does so with gate.md, so neither can be
  // written as a page. `leaveLine` runs in an `attempt` of its own for each name, which lets Ben
  // and Harbor go on.
  writeData('wiki/default/wiki/people/ana.md/no-page', '')
  writeData('wiki/default/wiki/projects/gate.md/no-page', '')
  await file(1, { entities: [GATE, { name: 'Harbor' }] }, { people: ['Ana', 'Ben'] })
  expect(page('people/ben.md')).toContain('- 2026-03-01 — Weekly sync')
  expect(Object.keys(candidates())).toEqual(['harbor'])
  expect(readData('wiki/default/raw/journal/2026-03-01.md')).toContain('Weekly sync')
})

test('a meeting leaves only one line on a page, even when a name is written in several ways', async () => {
  writeData('wiki/default/wiki/projects/gate.md', '# Gate\n')
  // All three spellings give the slug ana-ruiz, and `onePerPage` keeps the first.
  const people = ['Ana Ruiz', 'ana ruiz', 'Ana-Ruiz']
  await file(
    1,
    { summary: `${'x'.repeat(99)}😀`, entities: [GATE, { name: 'gate' }] },
    { title: 'A\n## B', people },
  )
  // The emoji takes two code units, so the summary has a length of 101 and is cut to 99 characters
  // and the ellipsis, with no half of the emoji left. The line break in the title becomes a space,
  // so "## B" can't start a heading on the page.
  const line = `- 2026-03-01 — A ## B: ${'x'.repeat(99)}…\n`
  expect(page('projects/gate.md')).toBe(`# Gate\n${line}`)
  expect(page('people/ana-ruiz.md').split('\n\n').at(-1)).toBe(line)
})
