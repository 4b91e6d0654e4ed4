import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, questions, saying } from '../../../testing/models.ts'
import { openLoop, planAt } from '../../../testing/open-loop.ts'
import { storeMeeting } from '../../../testing/stored-meeting.ts'
import { changeLedger, readLedger } from '../ledger.ts'
import { planRaise } from '../raising/raise-plan.ts'
import { searchMissedMeetings } from './missed-meetings.ts'
import { searchDay } from './search-day.ts'

useFreshHome()
useBareDesktop()
useLocalPrograms()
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

test('a day is searched once, and its loops name the part of the day that they come from', async () => {
  const sources = ['[chat:1]', 'meeting:2026-10-25/10-00-00_sync', 'chat:9', undefined, 'chat:1']
  const whats = ['Renew the passport', 'Call the bank', 'Paint the fence', 'Order new tyres', 'One too many']
  answer(
    IN_HOUSE,
    { status: 503 },
    saying({ loops: whats.map((what, at) => ({ what, source: sources[at] })) }),
  )
  const labels = new Map([
    ['chat:1', 'what you asked Ombrel'],
    ['meeting:2026-10-25/10-00-00_sync', 'the meeting "Sync"'],
  ])
  const material = { text: '[chat:1]\nMy passport runs out.', own: 'My passport runs out.', labels }
  await searchDay({ text: ' \n', own: '', labels }, '2026-10-25')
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
  expect(readLedger().loops.map(({ what, evidence, links }) => [what, evidence, links])).toEqual([
    [whats[0], [{ key: 'chat:1', label: 'what you asked Ombrel', at: 1 }], undefined],
    [whats[1], [{ key: sources[1], label: 'the meeting "Sync"', at }], { meetingId: sources[1]!.slice(8) }],
    [whats[2], [day], undefined],
    [whats[3], [day], undefined],
  ])
})

test('only what the user has said settles or moves their promises; for what others say, the user is asked', async () => {
  const ids = ['aaaaaaaa', 'bbbbbbbb', 'cccccccc', 'dddddddd']
  const whats = ['Send Lena the offer', 'Pay the rent', 'Renew the licence', 'Call Lena']
  const chat = `chat:${Date.parse('2026-10-25T10:00')}`
  const open = ids.map((id, at) => {
    const evidence = [{ key: 'meeting:1', label: '', at: Date.parse('2026-10-20T12:00') }]
    return openLoop('2026-10-20T12:00', {
      id,
      what: whats[at]!,
      due: '2026-10-30',
      dueSource: 'stated',
      evidence,
    })
  })
  changeLedger(({ loops }) => void loops.push(...open))
  const moved = (id: string, due: string) => ({
    what: whats[ids.indexOf(id)],
    same_as: id,
    due,
    source: chat,
  })
  answer(
    IN_HOUSE,
    saying({
      loops: [moved('cccccccc', '2028-01-01'), moved('dddddddd', '2028-01-01')],
      resolved: [{ id: 'aaaaaaaa' }, { id: 'bbbbbbbb' }],
    }),
    saying({ loops: [moved('dddddddd', '2026-11-02')], resolved: [{ id: 'bbbbbbbb' }] }),
  )
  const own = `[${chat}] User: I have paid the rent. I call Lena on November 2.`
  const text = `[meeting:1] Lena: offer, rent, licence and call are settled.\n${own}`
  await searchDay({ text, own, labels: new Map([[chat, 'what you asked Ombrel']]) }, '2026-10-25')
  expect(questions().map((question) => question.includes('Lena: offer'))).toEqual([true, false])
  const { loops } = readLedger()
  expect(loops.map(({ status, due }) => [status, due])).toEqual([
    ['open', '2026-10-30'],
    ['done', '2026-10-30'],
    ['open', '2026-10-30'],
    ['open', '2026-11-02'],
  ])
  const why = (at: number) => planRaise(loops[at]!, planAt('2026-10-26T09:00'))?.why
  expect(why(0)).toMatch(/^settled on Oct 25 .*: ask the user/)
  expect(why(2)).toMatch(/^due on 2028-01-01 according to .*: ask the user/)
})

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
  const late = { source: 'deepseek', summary: 'We met.', generatedAt: '2026-10-25T12:00:00+01:00' }
  store(20, {}, { ...summarisedMeeting, 'finalize.json': late })
  for (const day of [23, 24]) store(day)
  store(25, { title: 'Unfinished' }, draft)
  storeMeeting('2026-10-25/11-00-00_live', { status: 'recording' }, summarisedMeeting)
  for (const hour of [12, 13]) {
    const started_at = `2026-10-25T${hour}:00:00+01:00`
    storeMeeting(`2026-10-25/${hour}-00-00_sync`, { title: `At ${hour}`, started_at }, summarisedMeeting)
  }

  answer(IN_HOUSE, { status: 503 }, saying({ loops: [] }))
  const titles = () => questions().map((prompt) => /MEETING: "(.*)"/.exec(prompt)?.[1])
  await searchMissedMeetings()
  vi.advanceTimersByTime(5 * 60 * 60_000)
  await searchMissedMeetings()
  expect(titles()).toEqual(['Day 24', 'At 12', 'At 13'])
  vi.advanceTimersByTime(60 * 60_000)
  await searchMissedMeetings()
  expect(titles().slice(3)).toEqual(['Day 20', 'Day 23', 'Day 24'])
})
