/*
 * Checks the way of a chart from the assistant's JSON to its drawing: `parseSpec` reads and trims
 * it, `layOut` places it, and the scale functions supply ticks, short numbers and bar outlines.
 * Most inputs are built by two small helpers, so each test states only what matters to it. Nothing
 * is rendered; the tests compare plain values.
 */
import { expect, test } from 'vitest'
import { layOut } from './chart-layout.ts'
import { barPath, labelIndices, niceTicks, shortNumber } from './chart-scale.ts'
import { parseSpec } from './chart-spec.ts'

/**
 * The spread comes last, so a test can replace the type and the labels.
 */
const write = (chart: object) => JSON.stringify({ type: 'bar', labels: ['a', 'b'], ...chart })
const one = (...values: unknown[]) => [{ name: 'x', values }]

test('reads values that are numbers, and leaves gaps for the rest', () => {
  const labels = [...'abcdefg']
  // Six values for seven labels: the missing seventh becomes null as well.
  const spec = parseSpec(write({ labels, series: one('12', 12, ' ', 'n/a', '1,000', true) }), 'en')
  expect(spec?.series[0]?.values).toEqual([12, 12, null, null, null, null, null])
})

test('keeps twelve categories and says how many are missing', () => {
  const labels = Array.from({ length: 15 }, (_, at) => at + 1)
  const spec = parseSpec(write({ labels, series: one(...labels) }), 'en')
  expect(spec).toMatchObject({ labels: { length: 12 }, leftOut: 3 })
  expect(spec?.series[0]?.values).toHaveLength(12)
  // Twelve labels with room for eight give ceil(12 / 8) = 2, so every second one is written.
  expect(layOut(spec!).categories.map(({ text }) => text)).toEqual(['1', '3', '5', '7', '9', '11'])
})

test('shows at most six series, the last of which adds up the rest', () => {
  // The last two series have no second value.
  const series = [1, 2, 3, 4, 5, 6, 7].map((n) => ({ name: `s${n}`, values: n > 5 ? [n] : [n, n] }))
  const spec = parseSpec(write({ series }), 'en')
  expect(spec?.series.map(({ name }) => name)).toEqual(['s1', 's2', 's3', 's4', 's5', 'Other'])
  // 6 + 7 = 13, and null rather than 0 where none of the added series has a value.
  expect(spec?.series.at(-1)?.values).toEqual([13, null])
})

// One malformed series is enough to reject the whole chart.
test.each([
  'not json',
  'null',
  '[1]',
  write({ type: 'pie', series: one(1) }),
  write({ labels: [], series: one(1) }),
  write({ series: [] }),
  write({ series: [{ name: 'x', values: [1] }, { name: 'y' }] }),
  write({ series: one('n/a') }),
])('does not take %s for a chart', (raw) => {
  expect(parseSpec(raw, 'en')).toBeNull()
})

test.each([
  [0, 37, [0, 10, 20, 30, 40]],
  [-5, 12, [-5, 0, 5, 10, 15]],
  [0, 0, [0, 0.5, 1]],
  [-90, 0, [-100, -50, 0]],
])('finds round steps for an axis from %d to %d', (min, max, ticks) => {
  // For 0 to 37, a quarter of the range is 9.25, which is rounded up to steps of 10.
  expect(niceTicks(min, max)).toEqual(ticks)
})

test('writes numbers briefly', () => {
  expect([9999, 10_000, -1_500_000, 250_400_000, 3e9, 2.71234, -0.001].map(shortNumber)).toEqual([
    '9,999',
    '10K',
    '-1.5M',
    '250M',
    '3B',
    '2.71',
    '0',
  ])
})

test('writes numbers at all of a few points, and of many only at the ends and the extremes', () => {
  expect(labelIndices([null, null])).toEqual([])
  expect(labelIndices([1, null, 3])).toEqual([0, 2])
  // Of equal extremes the first counts: 9 at index 2, 1 at index 1.
  expect(labelIndices([5, 1, 9, 1, 9, 5, 5, 5, 5])).toEqual([0, 8, 2, 1])
})

test('draws negative bars down from the baseline, with their number below', () => {
  const { baseY, marks } = layOut(parseSpec(write({ series: one(-10, -5) }), 'en')!)
  const [deepest] = marks[0]!
  // The axis ends at 0, so the baseline is the top of the plot.
  expect(baseY).toBe(12)
  expect(deepest!.labelY).toBe(deepest!.y + 12)
  // The corners are square at the baseline and round at the value.
  expect(barPath(0, 10, 12, 50)).toBe('M0,12V46Q0,50 4,50H6Q10,50 10,46V12Z')
  // A height of 0.2 leaves no room for round corners.
  expect(barPath(0, 10, 12, 12.2)).toBe('M0,12V12.2H10V12Z')
})
