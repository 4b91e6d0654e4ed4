// Which rows of a long list are drawn: one of five thousand rows opens as fast as one of fifty.

/** Drawn above and below what is in view, so that scrolling shows no gap. */
const BEYOND_VIEW_PX = 224
/** Taken for the height of a view that was not measured yet. */
const LEAST_VIEW_PX = 448

interface DrawnRow {
  index: number
  /** The space of the rows right above that are not drawn. */
  gap: number
}

interface View {
  /** How far down the list it begins. */
  top: number
  height: number
}

/** `held` are rows that stay wherever the view is; `gap` is the space of what follows the last row drawn. */
export function rowsToDraw(
  heights: Float64Array,
  view: View,
  held: ReadonlySet<number>,
): { rows: DrawnRow[]; gap: number } {
  const inView = Math.max(view.height, LEAST_VIEW_PX)
  const from = Math.min(Math.max(0, view.top), Math.max(0, sumOf(heights) - inView))
  const rows: DrawnRow[] = []
  let gap = 0
  let top = 0
  // Runs at every step of scrolling: one pass over plain numbers.
  for (let index = 0; index < heights.length; index++) {
    const bottom = top + heights[index]!
    const isNear = bottom >= from - BEYOND_VIEW_PX && top <= from + inView + BEYOND_VIEW_PX
    if (isNear || held.has(index)) {
      rows.push({ index, gap })
      gap = 0
    } else gap += heights[index]!
    top = bottom
  }
  return { rows, gap }
}

export function sumOf(heights: Float64Array): number {
  let sum = 0
  for (const height of heights) sum += height
  return sum
}
