/*
 * Checks the text filters on single lines, and the tracker by feeding one instance successive
 * frames, so the order of those calls decides each result.
 */
import { expect, test } from 'vitest'
import { FixedLineTracker, isAttendeeTile, isControlLabel } from './application-lines.ts'

test('controls, clocks and counters are recognised as parts of the application', () => {
  const chrome = [
    'Mute',
    'Share Screen.',
    'To:',
    'Chat (3)',
    'Mute ⇧⌘A',
    '⌘K',
    '10:42',
    '1:02:33',
    '3 / 12',
    '42',
  ]
  const others = ['12 participants', '8 人', '参会者（5）', ' ']
  expect([...chrome, ...others].filter((line) => !isControlLabel(line))).toEqual([])
  // Labels and clocks must match whole: without its bracket, the second line is still “mute the
  // alarm”.
  expect(['Share of the market', 'Mute the alarm (later)', '10:42 Standup'].filter(isControlLabel)).toEqual(
    [],
  )
})

test('a name below a participant’s picture is told from a name in a sentence', () => {
  const isTile = (line: string) => isAttendeeTile(line, ['Lena Vogel', 'A'])
  expect(['lena vogel', 'Lena Vogel (Host)', 'Lena  Vogel: muted'].every(isTile)).toBe(true)
  // The remark after the comma, counted with it, has 25 characters, one over the limit; “A” is too
  // short a name to match.
  expect(['Lena Vogels', 'Lena Vogel, who owns the migrations', 'A', ''].some(isTile)).toBe(false)
})

test('a line that stays while the pages change isn’t content, until it moves', () => {
  const tracker = new FixedLineTracker()
  const show = (page: number, titleAt = 0.1) => {
    const points = [1, 2, 3, 4].map((at) => ({ text: `Page ${page} point ${at}`, x: 0.2, y: at / 10 }))
    return tracker.observe([{ text: 'Quarterly review', x: titleAt, y: 0.05 }, ...points])
  }
  const hasTitle = (content: Set<string>) => content.has('quarterlyreview')
  // Only page 2 counts as a turn, sharing 1 line of 5, so the title has survived once, below the
  // two needed.
  expect([show(1), show(1), show(1), show(2)].map(hasTitle)).toEqual([true, true, true, true])
  const third = show(3)
  expect(hasTitle(third)).toBe(false)
  expect(third.size).toBe(4)
  // Moving by 0.1 exceeds the 0.015 tolerance and resets the count to 0.
  expect(hasTitle(show(4, 0.2))).toBe(true)
})
