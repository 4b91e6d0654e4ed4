/*
 * Runs `nameLines` on small hand-made meetings and checks which lines get a name, keep it or lose
 * it. The helpers build segments, marks and a `Sight` on a scale that starts at 0, with the clock
 * held at one minute. The table of cases judges one line at 00:20 after three opening lines have
 * supplied the evidence. The later tests call `nameLines` repeatedly on the same meeting, because
 * its sets and counters carry over from call to call and decide what a later call takes back.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type NamedMeeting, nameLines, type Sight, unnamedMeeting } from './name-speakers.ts'
import type { SpeakerMark } from './speaker-timeline.ts'

/** The meeting began at 0 and has run for a minute. */
beforeEach(() => {
  // Only `Date` is faked, which `nameLines` reads to judge how old a line is. At 60 s, a line that
  // ended at 22 s is long finished.
  vi.useFakeTimers({ toFake: ['Date'], now: 60_000 })
  return () => vi.useRealTimers()
})

/**
 * `isMono` is on by default because `nameLines` skips every line outside the `system` channel
 * without it.
 */
function newMeeting(more: Partial<NamedMeeting> = {}): NamedMeeting {
  return { ...unnamedMeeting(0), isMono: true, ...more }
}

/**
 * A mark holds until the next one, so a call without names says that from then on nobody is
 * marked, although the window is in sight.
 */
const mark = (seconds: number, ...names: string[]): SpeakerMark => ({
  at: seconds * 1000,
  names,
  isSeen: true,
})

/**
 * Works for 0 to 59 seconds only, since the minutes are fixed; a later line needs its `time`
 * written out.
 */
const clock = (seconds: number) => `00:${String(seconds).padStart(2, '0')}`
const line = (channel: string, start: number, end = start + 2) => ({
  channel,
  time: `${clock(start)} – ${clock(end)}`,
  text: 'Hello.',
})

/**
 * The single list of participants is empty by default, so nobody is named by elimination unless a
 * test passes names.
 */
function sightOf(marks: SpeakerMark[], participants: string[] = [], more: Partial<Sight> = {}): Sight {
  return {
    marks,
    unwatched: null,
    participants: [{ from: 0, seenAt: 0, names: participants }],
    selfNames: ['Maya'],
    isWatching: true,
    ...more,
  }
}

/**
 * Shows the second at which each line starts, so "00:20 – 00:22" named Ben becomes "20 Ben". The
 * order is that in which the names were given.
 */
function namesIn(meeting: NamedMeeting): string[] {
  return [...meeting.names].map(([time, { name }]) => `${time.slice(3, 5)} ${name}`)
}

/** Three lines whose speaker is marked, so that the marks count as reliable. */
const opening = [line('system', 1), line('system', 4), line('system', 7)]
/**
 * The empty mark at 9.5 s ends Ana's, which would otherwise still hold for the line at 20 s.
 */
const openingMarks = [mark(0, 'Ana'), mark(9.5)]

interface Case {
  when: string
  channel: string
  marks?: SpeakerMark[]
  participants?: string[]
  meeting?: Partial<NamedMeeting>
  sight?: Partial<Sight>
  now?: number
  expected: string | undefined
}

const CASES: Case[] = [
  {
    when: 'somebody on the far side is marked',
    channel: 'system',
    marks: [mark(19, 'Ben')],
    expected: 'Ben',
  },
  {
    when: 'somebody is still marked from before, and then somebody else is',
    channel: 'system',
    marks: [mark(19, 'Ben'), mark(21.3, 'Ana')],
    expected: undefined,
  },
  {
    when: 'the line has just been said, and more marks may be on their way',
    channel: 'system',
    marks: [mark(19, 'Ben')],
    now: 22_500,
    expected: undefined,
  },
  { when: 'one stream has all voices', channel: 'Room', marks: [mark(19, 'Ben')], expected: 'Ben' },
  {
    when: 'the microphone is the user alone',
    channel: 'mic',
    marks: [mark(19, 'Ben')],
    meeting: { isMono: false },
    expected: undefined,
  },
  { when: 'only one other is there', channel: 'system', participants: ['Maya', 'Ana'], expected: 'Ana' },
  { when: 'two others are there', channel: 'system', participants: ['Ben', 'Ana'], expected: undefined },
  // The user's tile is also marked when the microphone hears the loudspeaker.
  {
    when: 'the user is marked on the far side',
    channel: 'system',
    marks: [mark(19, 'Maya')],
    expected: undefined,
  },
  {
    when: 'the user is marked on the far side, and somebody else too',
    channel: 'system',
    marks: [mark(19, 'Maya'), mark(21, 'Ben')],
    expected: 'Ben',
  },
  {
    when: 'everybody is heard through the microphone',
    channel: 'mic',
    marks: [mark(19, 'maya')],
    meeting: { isMicOnly: true },
    expected: 'maya',
  },
  {
    when: 'everybody is heard through the microphone, and somebody else was marked too',
    channel: 'mic',
    marks: [mark(19, 'Maya'), mark(21, 'Ben')],
    meeting: { isMicOnly: true },
    expected: 'Ben',
  },
  // Applications go on marking somebody who has just spoken, while the far side has a channel of its own.
  { when: 'somebody else is still marked', channel: 'mic', marks: [mark(19, 'Ben')], expected: undefined },
  { when: 'the user is marked', channel: 'mic', marks: [mark(19, 'maya')], expected: 'maya' },
  { when: 'nobody is marked', channel: 'mic', expected: 'Maya' },
  { when: 'nobody is marked', channel: 'Room', expected: 'Maya' },
  { when: 'the local service knows the voice', channel: 'Tomas Berg', expected: undefined },
  {
    when: 'nobody is marked, and the user has no name',
    channel: 'mic',
    sight: { selfNames: [] },
    expected: 'You',
  },
  {
    when: 'the helper program is not running',
    channel: 'Room',
    sight: { isWatching: false },
    expected: undefined,
  },
  {
    when: 'the window is out of sight',
    channel: 'Room',
    marks: [{ ...mark(19), isSeen: false }],
    expected: undefined,
  },
  {
    when: 'the window is out of sight, and the far side has a channel of its own',
    channel: 'mic',
    marks: [{ ...mark(19), isSeen: false }],
    expected: 'Maya',
  },
  {
    when: 'it is not known when the meeting began',
    channel: 'system',
    meeting: { startedAt: Number.NaN },
    expected: undefined,
  },
  {
    when: 'it is not known when the meeting began',
    channel: 'mic',
    meeting: { startedAt: Number.NaN },
    expected: undefined,
  },
]

test.each(CASES)('a line of "$channel" is named $expected when $when', (one) => {
  // The default for `now` is read before the clock is set, so it is the 60 s from `beforeEach`.
  const { channel, marks = [], participants, meeting, sight, now = Date.now(), expected } = one
  vi.setSystemTime(now)
  const named = newMeeting(meeting)
  // The opening lines must come first: segments are handled in order, and both `byMark` and
  // `farSide` have to reach 3 before the last line is judged.
  nameLines(named, [...opening, line(channel, 20)], sightOf([...openingMarks, ...marks], participants, sight))
  expect(named.names.get(line(channel, 20).time)?.name).toBe(expected)
})

test('a line without a mark is not taken for the user’s until some marks have been seen', () => {
  const meeting = newMeeting()
  // One marked line on the far side leaves `byMark` and `farSide` at 1, below the 3 that either
  // way to the user's name requires.
  nameLines(meeting, [opening[0]!, line('mic', 20)], sightOf(openingMarks))
  expect(namesIn(meeting)).toEqual(['01 Ana'])
})

test('a line is named after the only other participant only if they were alone with the user at that time', () => {
  const meeting = newMeeting()
  vi.setSystemTime(12 * 60_000)
  const participants = [
    { from: 0, seenAt: 9000, names: ['Ana', 'Ben'] },
    { from: 10_000, seenAt: 10_000, names: ['Ana'] },
  ]
  // This line starts at 611 s, but the last list, seen at 10 s, counts for ten minutes and thus
  // until 610 s. The line at 9 s overlaps both lists, so Ben is still a candidate there.
  const late = { ...line('system', 0), time: '10:11 – 10:13' }
  nameLines(meeting, [line('system', 5), line('system', 9), line('system', 20), late], {
    ...sightOf([]),
    participants,
  })
  expect(namesIn(meeting)).toEqual(['20 Ana'])
})

test('a name stays, whoever is marked later', () => {
  const meeting = newMeeting()
  const lines = [line('system', 1)]
  expect(nameLines(meeting, lines, sightOf([mark(0, 'Ana')]))).toBe(true)
  expect(nameLines(meeting, lines, sightOf([mark(0, 'Ben')]))).toBe(false)
  expect(namesIn(meeting)).toEqual(['01 Ana'])
})

test('lines of the microphone lose the names of others once the far side has a channel of its own', () => {
  const sight = sightOf([mark(0, 'Ana')])
  const near = [line('mic', 1), line('mic', 4)]
  const meeting = newMeeting()
  nameLines(meeting, near, sight)
  expect(namesIn(meeting)).toEqual(['01 Ana', '04 Ana'])
  const far = [line('system', 7), line('system', 10), line('system', 13)]
  // This call still keeps Ana on the microphone lines, as they are checked before the far side is
  // counted. The next call finds 3 far lines against 2 such names and removes both.
  nameLines(meeting, [...near, ...far], sight)
  expect(nameLines(meeting, [...near, ...far], sight)).toBe(true)
  expect(namesIn(meeting)).toEqual(['07 Ana', '10 Ana', '13 Ana'])

  // The microphone hears all voices, and the far side has only a few lines: the names stay.
  const mixed = newMeeting()
  // Four microphone lines named Ana outnumber the three of the far side, so `isUserAlone` stays
  // false.
  const lines = [...near, line('mic', 20), line('mic', 23), ...far]
  nameLines(mixed, lines, sight)
  expect([nameLines(mixed, lines, sight), mixed.names.size]).toEqual([false, 7])
})

test('when two lines have the same time, only the line of the far side is named', () => {
  const meeting = newMeeting()
  const near = line('mic', 20)
  const sight = sightOf([mark(0, 'Maya')])
  nameLines(meeting, [near], sight)
  expect(namesIn(meeting)).toEqual(['20 Maya'])
  // The line of the far side arrives a moment later, and the mark was not for its speaker.
  expect(nameLines(meeting, [near, line('system', 20)], sight)).toBe(true)
  expect(namesIn(meeting)).toEqual([])
  nameLines(meeting, [near, line('system', 20)], sightOf([mark(0, 'Maya', 'Ben')]))
  expect(namesIn(meeting)).toEqual(['20 Ben'])
})
