/*
 * Checks which rows `rowsToDraw` picks and that its gaps equal the height of the rows left out.
 */
import { expect, test } from 'vitest'
import { rowsToDraw } from './rows-to-draw.ts'

const rowsOf = (count: number) => new Float64Array(count).fill(28)

/** Returns the first and the last row that are drawn, and the height of the space above and below them. */
function drawn(heights: Float64Array, top: number, height: number) {
  const { rows, gap } = rowsToDraw(heights, { top, height }, new Set())
  return [rows[0]?.index, rows.at(-1)?.index, rows[0]?.gap, gap]
}

const withTallRow = rowsOf(5000)
// 1000 more than the other rows, so a view 1000 further down must give the same rows.
withTallRow[3] = 1028

// In the middle case, rows count as near from 28,000 - 224 to 28,560 + 224. Row 991 ends at 27,776
// and row 1028 begins at 28,784, so both are just included.
test.each([
  ['no rows', drawn(rowsOf(0), 0, 600), [undefined, undefined, undefined, 0]],
  ['a view not measured yet', drawn(rowsOf(5000), 0, 0), [0, 24, 0, 4975 * 28]],
  ['the middle, with rows beyond both edges', drawn(rowsOf(5000), 28_000, 560), [991, 1028, 27_748, 111_188]],
  ['the middle below a tall row', drawn(withTallRow, 29_000, 560), [991, 1028, 28_748, 111_188]],
  ['a position past the end', drawn(rowsOf(5000), Number.POSITIVE_INFINITY, 560), [4971, 4999, 139_188, 0]],
])('the rows in view and some beyond it are drawn: %s', (_, actual, expected) =>
  expect(actual).toEqual(expected),
)

test('rows that have to stay are drawn in their place, however far from the view', () => {
  // Rows 11 to 990 lie between the first two, hence 980 * 28.
  const { rows, gap } = rowsToDraw(rowsOf(5000), { top: 28_000, height: 560 }, new Set([10, 4000]))
  expect([rows[0], rows[1], rows.at(-1), gap]).toEqual([
    { index: 10, gap: 10 * 28 },
    { index: 991, gap: 980 * 28 },
    { index: 4000, gap: 2971 * 28 },
    999 * 28,
  ])
})
