/*
 * Checks who is taken for the speaker of a line, when the absence of marks can be trusted, and how
 * the written time of a line is read. The cases write marks as short text, which `timeline` feeds
 * through `addMark`, so its handling of a clock that was set back is covered too. The faked clock
 * stands at 60 s; it decides how long the last mark holds and whether a span is old enough to be
 * judged.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  addMark,
  isNobodyElseMarked,
  isNobodyMarked,
  isWindowSeen,
  markedSpeaker,
  type SpeakerMark,
  spanOf,
} from './speaker-timeline.ts'

/** All times are seconds since the beginning of a meeting that has been running for a minute. */
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: 60_000 })
  return () => vi.useRealTimers()
})

/** "1 Ana Ben, 3, 5 ?" marks Ana and Ben from second 1, nobody from 3 on, and loses sight of the window at 5. */
function timeline(text: string): SpeakerMark[] {
  const marks: SpeakerMark[] = []
  // Without the filter, an empty text would give a mark at second 0, since `Number('')` is 0.
  for (const mark of text.split(', ').filter(Boolean)) {
    const [at, ...names] = mark.split(' ')
    const isSeen = !names.includes('?')
    addMark(marks, { at: Number(at) * 1000, names: isSeen ? names : [], isSeen })
  }
  return marks
}

const span = (start: number, end: number) => ({ start: start * 1000, end: end * 1000 })

// A name needs the larger of 30 % of the line and 300 ms. For a line of 2 s that is 600 ms, so 5
// to 5.6 is just enough; for one of 0.5 s, 30 % would be 150 ms, and 300 ms applies. In the case
// of 59.9, Ana's mark holds for 100 ms until now, while 900 are needed. When the clock is set
// back, Cleo's mark at 5 removes Ben's at 50.
test.each<[string, string, number, number, string | null]>([
  ['somebody is marked all the time', '0 Ana', 5, 7, 'Ana'],
  ['a third of the time is enough', '0, 5 Ana, 5.6', 5, 7, 'Ana'],
  ['less than a third is not enough', '0, 5 Ana, 5.59', 5, 7, null],
  ['a short line needs at least 300 ms', '0, 5 Ana, 5.29', 5, 5.5, null],
  ['who was marked for longest wins', '0 Ana, 6 Ben, 9 Ana, 9.5', 5, 10, 'Ben'],
  ['the first of two that are equal wins', '0 Ana, 6 Ben, 7', 5, 7, 'Ana'],
  ['two speak at once', '0 Ana Ben, 6 Ben', 5, 7, 'Ben'],
  ['a mark that is still on holds until now', '58 Ana', 58, 60, 'Ana'],
  ['a mark that is still on does not hold beyond now', '59.9 Ana', 59, 62, null],
  ['the line ended before the first mark', '8 Ana', 5, 7, null],
  ['the line has no length', '0 Ana', 5, 5, null],
  ['the clock was set back', '0 Ana, 50 Ben, 5 Cleo', 5, 7, 'Cleo'],
])('who is taken for the speaker of a line: %s', (_, marks, start, end, expected) => {
  expect(markedSpeaker(timeline(marks), span(start, end))).toBe(expected)
})

test('names that are left out don’t count', () => {
  // Between 4 and 7, Me holds for 2 s and Ben for 1 s. Ben still passes the 900 ms that are needed
  // once Me is left out.
  const marks = timeline('0 Me, 6 Ben')
  expect(markedSpeaker(marks, span(4, 7))).toBe('Me')
  expect(markedSpeaker(marks, span(4, 7), (name) => name === 'Me')).toBe('Ben')
})

// `true` makes the line the user's, so any doubt must give `false`. A tenth of a second out of
// sight is enough, and so is a line that ended 1 s ago, less than the 1.5 s that marks may take to
// arrive.
test.each<[string, string, number, number, boolean]>([
  ['nobody is marked, and somebody was before', '0 Ana, 4', 5, 7, true],
  ['somebody is marked for a moment', '0 Ana, 4, 6 Ben, 6.1', 5, 7, false],
  ['nobody was ever marked', '0', 5, 7, false],
  ['the window was out of sight', '0 Ana, 4, 6 ?, 6.1', 5, 7, false],
  ['marks may still be on their way', '0 Ana, 4', 57, 59, false],
  ['the line began before anybody looked', '5.5', 5, 7, false],
])(
  'whether nobody was marked for certain, so that the user must have spoken: %s',
  (_, marks, start, end, expected) => {
    expect(isNobodyMarked(timeline(marks), span(start, end))).toBe(expected)
  },
)

test('that nobody is marked means nothing when nobody has been marked for minutes', () => {
  vi.setSystemTime(500_000)
  const marks = timeline('0 Ana, 4')
  // The beginning of Ana's mark counts, not its end at 4: from 180, three minutes back just reach
  // second 0, and from 181 they don't.
  expect([180, 181].map((start) => isNobodyMarked(marks, span(start, start + 2)))).toEqual([true, false])
})

test('the marks tell whether anybody but the user was marked, and whether the window was in sight', () => {
  const marks = timeline('0 Me, 5 Me Ben, 6, 8 ?')
  const isMe = (name: string) => name === 'Me'
  const spans = [span(1, 4), span(4, 7), span(6, 7), span(7, 9), span(9, 10)]
  expect(spans.map((one) => isNobodyElseMarked(marks, one, isMe))).toEqual([true, false, true, false, false])
  // From 7 to 9 the window was in sight for the first half. That is enough here, but not for
  // `isNobodyElseMarked`, which needs the whole span.
  expect(spans.map((one) => isWindowSeen(marks, one))).toEqual([true, true, true, true, false])
})

test('in a very long meeting, only the latest marks are kept', () => {
  const marks: SpeakerMark[] = []
  // Mark number 50,001 exceeds the limit and cuts the list to 25,000 at once, so the oldest that
  // stays is the one at 25,001.
  for (let at = 0; at <= 50_000; at++) addMark(marks, { at, names: [], isSeen: true })
  expect([marks.length, marks.at(-1)?.at]).toEqual([25_000, 50_000])
})

test.each<[string, [number, number] | null]>([
  ['00:05 – 00:12', [5, 12]],
  ['1:00:05-1:00:10', [3605, 3610]],
  ['00:12 – 00:05', null],
  ['00:12', null],
  ['00:05 – 00:07 – 00:09', null],
  ['00:05 – soon', null],
])('the time "%s" of a line is read', (time, expected) => {
  expect(spanOf(time, 0)).toEqual(expected && span(...expected))
})
