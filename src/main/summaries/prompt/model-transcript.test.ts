/*
 * Checks how speaker labels get into the transcript for the model and how the user's name then
 * replaces them. Segments go through `transcriptForModel`, and `speakersIn` or `nameUser` reads
 * the headers back, so the tests also show that the header pattern fits the Markdown that is
 * written.
 */
import { expect, test } from 'vitest'
import type { TranscriptSegment } from '../../../shared/contract/meetings.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { nameUser, speakersIn, transcriptForModel } from './model-transcript.ts'

useFreshHome()

const said = (channel: string, speaker?: string): TranscriptSegment => ({ channel, speaker, text: 'Yes.' })
const mic = said('mic')
const system = said('system')

function labels(language: string | undefined, segments: TranscriptSegment[]): string[] {
  return speakersIn(transcriptForModel({ language, segments, transcriptRaw: '' }))
}

// Two far-side blocks are below the minimum of three, so in Chinese the microphone is "Speaker"; a
// third makes it "You". "Room" doesn't count as far side, which leaves none in the phone case. A
// speaker's name wins over the channel, even over "x".
test.each([
  {
    why: 'one stream for everybody',
    language: 'zh',
    segments: [mic, system, system],
    expected: 'Speaker,Others',
  },
  {
    why: 'a far side of its own',
    language: 'zh',
    segments: [mic, system, system, system],
    expected: 'You,Others',
  },
  { why: 'other languages', language: 'ja', segments: [mic], expected: 'You' },
  { why: 'no language known', language: undefined, segments: [mic], expected: 'You' },
  { why: 'a phone in the room', language: 'en-US', segments: [said('Room'), mic], expected: 'Room,Speaker' },
  {
    why: 'names',
    language: 'en',
    segments: [said('mic', ' SAM vega '), said('x', 'Ana ')],
    expected: 'You,Ana',
  },
])('the speakers in the transcript for the model: $why', ({ language, segments, expected }) => {
  changeSettings({ whoIsSpeaking: { selfName: 'Sam Vega' } })
  expect(labels(language, segments).join()).toBe(expected)
})

test('each block begins with its speaker and time', () => {
  const segments = [{ ...mic, time: '12:03 – 12:09' }, system]
  const transcript = transcriptForModel({ language: 'ja', segments, transcriptRaw: '' })
  // A segment without a time still gets its empty brackets: the header pattern needs them to find
  // the speaker.
  expect(transcript).toBe('## You  _(12:03 – 12:09)_\n\nYes.\n\n## Others  _()_\n\nYes.\n')
  expect(transcriptForModel({ segments: [], transcriptRaw: 'Only words.' })).toBe('Only words.')
})

test("the user's name stands above all of the user's lines, and above no others", () => {
  const segments = [mic, said('system', 'sam v.'), said('system', 'Sam'), { ...system, text: '## You said' }]
  const transcript = transcriptForModel({ language: 'ja', segments, transcriptRaw: '' })
  // In a plain replacement string, "$&" would insert the matched header. `nameUser` replaces
  // through a function, so the name arrives literally. "Sam" stays because only whole names match,
  // and "## You said" because no time follows it.
  const named = nameUser(transcript, ['Sam V.'], '$& Vega')
  expect(named.match(/^##.*/gm)).toEqual([
    '## $& Vega  _()_',
    '## $& Vega  _()_',
    '## Sam  _()_',
    '## Others  _()_',
    '## You said',
  ])
})
