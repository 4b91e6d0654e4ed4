/*
 * Checks which lines are drawn at a scroll position and how measured heights move the lines below.
 * Unmeasured lines count as 28 pixels, so 5000 of them make 140,000.
 */
import { expect, test } from 'vitest'
import { buildVirtualTranscript } from './virtual-transcript.ts'

const spoken = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ channel: 'mic', text: `Line ${index}` }))

/** The first and the last line drawn, and the height of all. */
const drawn = (
  count: number,
  scrollTop: number,
  viewportHeight: number,
  heights = new Map<string, number>(),
) => {
  const { rows, height } = buildVirtualTranscript(spoken(count), scrollTop, viewportHeight, heights)
  return [rows[0]?.index, rows.at(-1)?.index, height]
}

test.each([
  ['nothing was said', drawn(0, 0, 600), [undefined, undefined, 0]],
  ['a view not measured yet', drawn(5000, 0, 0), [0, 24, 140_000]],
  ['the middle, with lines beyond both edges', drawn(5000, 28_000, 560), [991, 1028, 140_000]],
  ['a position past the end', drawn(5000, Number.POSITIVE_INFINITY, 560), [4971, 4999, 140_000]],
])('%s', (_, actual, expected) => expect(actual).toEqual(expected))

test('a measured line moves those below it, until its speaker is known and it is measured again', () => {
  const [first, second] = [
    { channel: 'system', time: '00:02 – 00:09', text: 'Hello' },
    { channel: 'system', time: '00:10 – 00:12', text: 'Hi' },
  ]
  const tops = (segments: (typeof first)[], heights: Map<string, number>) =>
    buildVirtualTranscript(segments, 0, 600, heights).rows.map(({ top }) => top)
  const { rows } = buildVirtualTranscript([first!, second!], 0, 600, new Map())
  // The key comes from a first pass without a speaker. Once the speaker is part of the key, the 70
  // no longer matches and the estimate of 28 returns.
  const heights = new Map([[rows[0]!.key, 70]])

  expect(tops([first!, second!], heights)).toEqual([0, 70])
  expect(tops([{ ...first!, speaker: 'Mia' } as typeof first, second!], heights)).toEqual([0, 28])
})
