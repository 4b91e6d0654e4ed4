// Tests the texts that the page of a meeting writes: the minutes, the transcript, questions to the model, and remarks.

import { expect, test, vi } from 'vitest'
import type { MeetingHealth } from '../../../src/shared/contract/meetings.ts'
import { itemKey } from '../../../src/shared/meetings/action-key.ts'
import { displaySpeaker } from '../../../src/shared/meetings/display-speaker.ts'
import { meetingRecord } from '../../testing/meeting-record.ts'
import { segmentIndexAt, startLabel } from '../../transcript/segment-times.ts'
import { actionItemsMarkdown, meetingActionCandidates } from './actions/action-candidates.ts'
import { healthLines } from './health-lines.ts'
import { minutesFilename, minutesMarkdown } from './minutes-markdown.ts'
import { askContext, askedMeeting } from './questions/ask-context.ts'
import { screenTextBody, screenTextPreview } from './transcript/on-screen-text.ts'
import { highlightText } from './transcript/transcript-text.ts'

/**
 * The minutes are tested with everything they have to clean up: times in square brackets in three
 * places, a blank action item, and a summary whose Decisions come before its Key Points.
 */
const meeting = meetingRecord({
  participants: ['Mia', '王芳'],
  summary: 'Agreed. [@00:10]\n\n## Decisions\n\n- Go [@12:03]\n\n## Key Points\n\n- Price [[Offer]]\n',
  actionItems: ['Write the plan [@12:03]', '  '],
  waitingOn: ['Mia: send the offer'],
  followUps: ['Meet again'],
  remember: ['Ines signs up to 17,000 [@1:02:10]'],
})
const candidates = meetingActionCandidates(meeting)

test('writes the minutes as Markdown', () => {
  const done = new Set([itemKey('Write the plan')])
  const notes = ' Call Mia\n\n![image](images/note-1a.png)\n'
  // Key Points move ahead of Decisions, the times go, and [[Offer]] stays as it is. The notes are
  // trimmed, and their picture shrinks to the word "[image]", since its path means nothing outside
  // the app.
  expect(minutesMarkdown(meeting, candidates, done, notes)).toBe(`# Harbour pilot

Sep 29, 9:05 a.m. — 9:35 a.m.
Participants: Mia, 王芳

## Summary

Agreed.

## Key Points

- Price [[Offer]]

## Decisions

- Go

## Action items

- [x] Write the plan
- [ ] Mia: send the offer _(waiting on)_
- [ ] Meet again

## My notes

Call Mia

[image]

## Key takeaways

- Ines signs up to 17,000
`)
  // The name of the user goes before the other participants. The m flag lets ^ and $ match a
  // single line in the middle of the minutes.
  expect(minutesMarkdown(meeting, candidates, done, '', 'Ann Lee')).toMatch(
    /^Participants: Ann Lee, Mia, 王芳$/m,
  )
  // Without an end only the start is written, and notes of nothing but spaces get no heading.
  const bare = meetingRecord({ endedAt: undefined })
  expect(minutesMarkdown(bare, [], new Set(), ' ')).toBe('# Harbour pilot\n\nSep 29, 9:05 a.m.\n')
  expect(minutesFilename(meeting)).toBe('2026-09-29 Harbour pilot')
  expect(minutesFilename({ ...meeting, startedAt: '' })).toBe('Harbour pilot')
  // Half past midnight UTC on September 30 is 17:30 on September 29 in Los Angeles, so the
  // filename has to take its day from the local time, not from the first ten characters of the
  // timestamp.
  vi.stubEnv('TZ', 'America/Los_Angeles')
  expect(minutesFilename({ ...meeting, startedAt: '2026-09-30T00:30:00Z' })).toBe('2026-09-29 Harbour pilot')
  vi.unstubAllEnvs()
})

test('leaves out blank action items, without changing the keys of the others', () => {
  // A key holds the position in the stored list. "c" therefore stays followUps:2 although the
  // blank item before it is dropped; numbering the remaining rows would give it the key of another
  // item.
  const rows = meetingActionCandidates(meetingRecord({ followUps: ['a', ' ', 'c'], waitingOn: undefined }))
  expect(rows.map(({ key }) => key)).toEqual(['followUps:0', 'followUps:2'])
  expect(actionItemsMarkdown([], new Set())).toBe('')
})

const healthy: MeetingHealth = {
  micOnly: false,
  noMic: false,
  stalls: 0,
  endedUnexpectedly: false,
  autoEnded: false,
  noAudio: false,
}

// Some remarks silence others: without any audio nothing is said about the microphone, and a
// recording that stopped on its own isn't also called wrapped up automatically. The time is only
// named if endedAt is known.
test.each<[Partial<MeetingHealth>, string[]]>([
  [{}, []],
  [{ noAudio: true, micOnly: true, noMic: true }, ['No audio was transcribed']],
  [
    { micOnly: true, noMic: true, stalls: 1 },
    ['Recorded mic-only', 'Recorded without', 'Transcription paused once'],
  ],
  [{ stalls: 2, autoEnded: true }, ['Transcription paused 2 times', 'Wrapped up automatically']],
  [{ endedUnexpectedly: true, autoEnded: true }, ['The recording stopped on its own — ']],
  [
    { endedUnexpectedly: true, endedAt: '2026-09-29T09:35:00' },
    [`The recording stopped on its own at 09:35`],
  ],
])('says what went wrong with a recording: %j', (health, beginnings) => {
  // The number of lines is compared first, so a superfluous remark fails the test, too. After that
  // only the beginnings count, which leaves the rest of each sentence free to change.
  const lines = healthLines({ ...healthy, ...health }, 'en')
  expect(lines).toHaveLength(beginnings.length)
  for (const [position, beginning] of beginnings.entries()) {
    expect(lines[position]!.startsWith(beginning), lines[position]).toBe(true)
  }
})

test('gives the model the summary, the notes, and the transcript with the current names of the speakers', () => {
  // Tom was renamed to Bob after the raw transcript was written. The expected text says Bob, so it
  // has to be built from the segments as long as there are any.
  const segments = [
    { channel: 'Tom', speaker: 'Bob', time: '00:00 – 00:08', text: 'I send the prices.' },
    { channel: 'mic', time: '00:10 – 00:12', text: 'Good.' },
  ]
  const meeting = meetingRecord({
    segments,
    summary: 'Done [@00:10]',
    transcriptRaw: '## Tom  _(00:00 – 00:08)_',
  })
  const asked = askedMeeting(meeting, ' Call Mia\n')
  expect(askContext(asked, asked.said.join('\n'))).toBe(
    'MEETING: Harbour pilot\nSUMMARY: Done\nTRANSCRIPT:\n' +
      '## Bob  _(00:00 – 00:08)_\n\nI send the prices.\n\n## You  _(00:10 – 00:12)_\n\nGood.\n\n\nMY NOTES:\nCall Mia',
  )
  // With no segments to build from, the raw transcript is passed on as a single piece.
  expect(askedMeeting(meetingRecord({ transcriptRaw: 'Hello' }), '').said).toEqual(['Hello'])
})

test('shortens and cleans the text that was read from the screen', () => {
  const text = '# On screen\n\n_Read from the window_\n\n[02:10] Roadmap\nQ4 goals\n\n[105:20] Offer\n'
  // Only lines below a capture's heading count: "Q4 goals" is one, while "Roadmap" and "Offer"
  // stand beside their times and are none.
  expect(screenTextPreview(text, 'en')).toBe('2 captures, 1 line — Q4 goals')
  expect(screenTextPreview('[02:10] Roadmap', 'en')).toBe('1 capture, 0 lines')
  // The long line is cut so that 90 characters follow the counts, but the "b" after it is still
  // counted as the second line.
  expect(screenTextPreview(`[02:10] x\n${'a'.repeat(200)}\nb`, 'en')).toHaveLength(
    '1 capture, 2 lines — '.length + 90,
  )
  // 105 minutes and 20 seconds become 1:45:20. The title and the remark in underscores are removed
  // here, but underscores within a capture stay, as the next check shows.
  expect(screenTextBody(text)).toBe('[02:10] Roadmap\nQ4 goals\n\n[1:45:20] Offer')
  expect(screenTextBody('[02:10] _a_\n_b_')).toBe('[02:10] _a_\n_b_')
})

test('names the speakers in the transcript, and when they speak', () => {
  const speakers = [
    { channel: 'mic' },
    { channel: 'system' },
    { channel: 'Room' },
    { channel: 'mic', speaker: 'Mia' },
  ]
  expect(speakers.map((segment) => displaySpeaker(segment))).toEqual(['You', 'Others', 'Room', 'Mia'])
  expect(['00:05 – 00:09', '05:12', '1:02:10 - 1:02:20', undefined].map(startLabel)).toEqual([
    '00:05',
    '05:12',
    '1:02:10',
    '',
  ])
})

// Hits don't overlap: in "aHAha" the first three letters are taken, which leaves "ha". The
// lower-case form of "İ" is longer than the letter itself, so positions found in lower-cased text
// don't fit the original. "gates" is marked whole, although "gate" is searched for as well.
test.each([
  ['Aha, aHAha', ['aha'], '[Aha], [aHA]ha'],
  ['İstanbul and istanbul', ['istanbul'], '[İstanbul] and [istanbul]'],
  [
    'The gates of Hamburg, not all gates',
    ['hamburg', 'gates', 'gate'],
    'The [gates] of [Hamburg], not all [gates]',
  ],
  ['nothing', [], 'nothing'],
])('marks hits in "%s" when searching for %j', (text, words, expected) => {
  // Joining all parts also shows that no character between the hits gets lost.
  const marked = highlightText(text, words).map((part) => (part.isMarked ? `[${part.text}]` : part.text))
  expect(marked.join('')).toBe(expected)
})

test('finds the segment that was being spoken at a time', () => {
  const segments = ['00:00 – 00:04', '00:05 – 00:09', undefined, '12:03', '1:12:10-1:12:12'].map((time) => ({
    time,
  }))
  // The last segment that has started by then counts, even if it has ended: 12:04 gives segment 3,
  // which began at 12:03, and 1:13:00 gives segment 4. The segment without a time is passed over,
  // and an unreadable time gives -1.
  const found = ['00:00', '00:06', '12:03', '12:04', '1:13:00', 'x'].map((anchor) =>
    segmentIndexAt(segments, anchor),
  )
  expect(found).toEqual([0, 1, 3, 3, 4, -1])
  expect(segmentIndexAt([], '00:01')).toBe(-1)
})
