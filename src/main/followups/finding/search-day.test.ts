/*
 * Runs the search of a day and the catch-up on missed meetings from the material to the ledger,
 * with prepared model replies. Each test queues its replies, calls the search, and then looks at
 * the questions that were asked and at the loops in the ledger. A failed reply leaves the piece
 * open for the next call, while a successful one closes it for good, so the order of the replies
 * decides how many questions there are.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, questions, saying } from '../../../testing/models.ts'
import { openLoop } from '../../../testing/open-loop.ts'
import { storeMeeting } from '../../../testing/stored-meeting.ts'
import { changeLedger, readLedger } from '../ledger.ts'
import { searchMissedMeetings } from './missed-meetings.ts'
import { searchDay } from './search-day.ts'

useFreshHome()
useBareDesktop()
useLocalPrograms()
// Only Date is faked, so promises and real timers go on working while a test moves the clock by
// hours. The day is the one on which summer time ends in Berlin, which makes it 25 hours long.
beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.stubEnv('OMBREL_FOLLOWUPS', 'live')
  vi.useFakeTimers({ now: new Date('2026-10-25T22:00:00+01:00'), toFake: ['Date'] })
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

// The first key comes with its brackets, the third names no block, the fourth is missing, and the
// fifth loop is one more than a day may have.
test('a day is searched once, and its loops name the part of the day that they come from', async () => {
  const named = ['[chat:1]', 'meeting:2026-10-25/10-00-00_sync', 'chat:9', undefined, 'chat:1']
  const whats = ['Renew the passport', 'Call the bank', 'Paint the fence', 'Order new tyres', 'One too many']
  // The first evening gets the 503 and stores nothing, the second gets the loops, and the third
  // asks nothing, as the day is done by then. The blank material before them isn't sent at all,
  // hence two questions.
  answer(IN_HOUSE, { status: 503 }, saying({ loops: whats.map((what, at) => ({ what, source: named[at] })) }))
  const sources = new Map([
    ['chat:1', { label: 'what you asked Ombrel', text: 'My passport runs out.' }],
    ['meeting:2026-10-25/10-00-00_sync', { label: 'the meeting "Sync"', text: '' }],
  ])
  const material = { text: '[chat:1]\nMy passport runs out.', sources }
  await searchDay({ text: ' \n', sources }, '2026-10-25')
  for (let evening = 0; evening < 3; evening++) await searchDay(material, '2026-10-25')

  expect(questions()).toHaveLength(2)
  expect(questions()[1]).toBe(`TODAY: 2026-10-25 — Oct 25 (Sunday)
THE DAY: 2026-10-25 — Oct 25 (Sunday)

[chat:1]
My passport runs out.

OPEN LOOPS:
(none)`)
  // The clocks went back in the night before, so 18:00 is 19 hours after midnight.
  const at = Date.parse('2026-10-25T17:00:00Z')
  const day = { key: 'day:2026-10-25', label: 'what you said on Oct 25', at }
  // The time of a chat is the number in its key, here 1. The other loops get 18:00, which is
  // earlier than the current time of 22:00. The slice cuts "meeting:" off the key, which leaves
  // the id of the meeting.
  expect(readLedger().loops.map(({ what, evidence, links }) => [what, evidence, links])).toEqual([
    [whats[0], [{ key: 'chat:1', label: 'what you asked Ombrel', at: 1 }], undefined],
    [whats[1], [{ key: named[1], label: 'the meeting "Sync"', at }], { meetingId: named[1]!.slice(8) }],
    [whats[2], [day], undefined],
    [whats[3], [day], undefined],
  ])
})

// Both loops were last mentioned on October 20, before the day that is searched, and the block
// speaks of both matters.
test('what the day shows to be done is closed, and what it gives another date is moved', async () => {
  const evidence = [{ key: 'meeting:1', label: '', at: Date.parse('2026-10-20T12:00') }]
  const whats = { aaaaaaaa: 'Send Lena the offer', bbbbbbbb: 'Call Tom' }
  const open = Object.entries(whats).map(([id, what]) =>
    openLoop('2026-10-20T12:00', { id, what, due: '2026-10-30', dueSource: 'stated', evidence }),
  )
  changeLedger(({ loops }) => void loops.push(...open))
  const moved = { what: 'Call Tom', same_as: 'bbbbbbbb', due: '2026-11-02', source: 'meeting:2' }
  answer(IN_HOUSE, saying({ loops: [moved], resolved: [{ id: 'aaaaaaaa', why: 'Lena has it' }] }))
  const text = '[meeting:2] Lena thanks for the offer. Tom is away until November 2.'
  await searchDay(
    { text, sources: new Map([['meeting:2', { label: 'the meeting "Sync"', text }]]) },
    '2026-10-25',
  )
  expect(readLedger().loops).toMatchObject([
    { status: 'done', closedWhy: 'Lena has it' },
    { status: 'open', due: '2026-11-02' },
  ])
})

// Meetings of October 21 and earlier are too old at this time, unless their summary was written
// within the last three days. The draft and the running recording are left out for their state,
// not their age.
test('the latest meetings that were not searched yet are searched, at most three at once and the oldest of them first', async () => {
  const summarisedMeeting = {
    'transcript.md': 'x',
    'finalize.json': { source: 'deepseek', summary: 'We met.' },
  }
  const store = (day: number, session = {}, files: object = summarisedMeeting) => {
    const started_at = `2026-10-${day}T10:00:00+02:00`
    storeMeeting(
      `2026-10-${day}/10-00-00_sync`,
      { title: `Day ${day}`, started_at, ...session },
      { ...files },
    )
  }
  const draft = {
    ...summarisedMeeting,
    'finalize.json': { ...summarisedMeeting['finalize.json'], draft: true },
  }
  store(21)
  // The meeting of the 20th is five days old, but its summary is from today, so it still counts as
  // recent.
  const late = { source: 'deepseek', summary: 'We met.', generatedAt: '2026-10-25T12:00:00+01:00' }
  store(20, {}, { ...summarisedMeeting, 'finalize.json': late })
  for (const day of [23, 24]) store(day)
  store(25, { title: 'Unfinished' }, draft)
  storeMeeting('2026-10-25/11-00-00_live', { status: 'recording' }, summarisedMeeting)
  for (const hour of [12, 13]) {
    const started_at = `2026-10-25T${hour}:00:00+01:00`
    storeMeeting(`2026-10-25/${hour}-00-00_sync`, { title: `At ${hour}`, started_at }, summarisedMeeting)
  }

  // The first question, about Day 24, fails. The last reply serves all the questions after it.
  answer(IN_HOUSE, { status: 503 }, saying({ loops: [] }))
  const titles = () => questions().map((prompt) => /MEETING: "(.*)"/.exec(prompt)?.[1])
  await searchMissedMeetings()
  // Five hours are too few for another run, so the second call asks nothing. After one more hour
  // the six are over.
  vi.advanceTimersByTime(5 * 60 * 60_000)
  await searchMissedMeetings()
  expect(titles()).toEqual(['Day 24', 'At 12', 'At 13'])
  vi.advanceTimersByTime(60 * 60_000)
  await searchMissedMeetings()
  // Day 24 comes again because its first search failed, and now Day 23 and Day 20 have their turn.
  // The 21st never appears.
  expect(titles().slice(3)).toEqual(['Day 20', 'Day 23', 'Day 24'])
})

// The tax return stands only in the list of open to-dos, not in what was said, so "all is done"
// can't close it. Both new matters stand only in the calendar: the deposit would be a promise and
// is dropped, the slides are something to prepare and stay.
test('a list of what is open settles nothing, and an invitation promises nothing in the name of the user', async () => {
  const typed = openLoop('2026-10-20T10:00', { id: 'aaaaaaaa', what: 'Hand in the tax return' })
  changeLedger(({ loops }) => void loops.push(typed))
  const found = [
    { what: 'Pay the deposit to Eve', kind: 'mine' },
    { what: 'Bring the slides', kind: 'prep' },
  ]
  answer(IN_HOUSE, saying({ loops: found, resolved: [{ id: 'aaaaaaaa' }] }))
  const said = 'Carl says that all is done.'
  const text = `[meeting:2] ${said}\n\n## OPEN TO-DOS\n- Hand in the tax return\n\n## NEXT-DAY CALENDAR\n- 10:00 Pay the deposit to Eve, and bring the slides`
  await searchDay({ text, sources: new Map([['meeting:2', { label: 'Sync', text: said }]]) }, '2026-10-25')
  expect(readLedger().loops).toMatchObject([{ status: 'open' }, { what: 'Bring the slides' }])
})

// The block ends where the next line starts with "[" or "## ". The first two quotes are inside it,
// the second being its own heading. The third is under OPEN ACTIONS, so its loop is filed under
// the day, although the model named the meeting.
test('a loop is quoted from the part of the day that the model names', async () => {
  const [here, elsewhere] = ['Call Tom about the van', 'Send Lena the offer']
  const found = [here, '[meeting:2] Sync', elsewhere].map((quote) => ({
    what: quote,
    quote,
    source: 'meeting:2',
  }))
  answer(IN_HOUSE, saying({ loops: found }))
  const text = `[meeting:2] Sync\n  commitments: ${here}\n\n## OPEN ACTIONS\n- [Offer] ${elsewhere}`
  await searchDay(
    { text, sources: new Map([['meeting:2', { label: 'the meeting "Sync"', text }]]) },
    '2026-10-25',
  )
  const keys = readLedger().loops.map(({ evidence }) => evidence[0]!.key)
  expect(keys).toEqual(['meeting:2', 'meeting:2', 'day:2026-10-25'])
})
