import { expect, test } from 'vitest'
import { lengthBudget, missingSections, transcriptMinutes } from './summary-length.ts'

test('the length of a meeting is the latest time in its transcript', () => {
  const lengths = [
    [
      '## mic  _(00:00 – 00:07)_\n\nHi\n\n## system  _(16:40 – 17:05)_\n\nBye\n\n## mic  _(16:50)_',
      17 + 5 / 60,
    ],
    ['## Room  _(1:02:10 - 1:35:00)_\n\nHi', 95],
    ['## Room  _()_\n\nWe meet from 10:00 – 11:00', null],
  ] as const
  for (const [transcript, minutes] of lengths) expect(transcriptMinutes(transcript)).toBe(minutes)
})

test('only a meeting of more than 90 minutes may have a longer summary', () => {
  for (const minutes of [17, null, 90])
    expect(lengthBudget(minutes)).toContain("whatever the meeting's length")
  expect(lengthBudget(95.4)).toMatch(/about 95 minutes.*2,000 characters/)
})

test('a recap without sections is too little only for a long transcript', () => {
  const asked = (before: string, transcript: number) => `${before}TRANSCRIPT:\n${'x'.repeat(transcript)}`
  expect(missingSections('We met.\n### Details', asked('', 2500))).toBe(true)
  expect(missingSections('We met.', 'x'.repeat(2000))).toBe(true)
  expect(missingSections('We met.\n## 讨论要点\n- a', asked('', 2500))).toBe(false)
  expect(missingSections(' ', asked('', 2500))).toBe(false)
  expect(missingSections('We met.', asked('s'.repeat(5000), 300))).toBe(false)
})
