// Chooses which rows of a long list are drawn, so that a list of five thousand rows opens as fast as one of fifty.

/** Rows are also drawn this far above and below the view, so that scrolling shows no gap. */
const BEYOND_VIEW_PX = 224
/** The least height that is assumed for the view, which is 0 until it was measured. */
const LEAST_VIEW_PX = 448

interface DrawnRow {
  index: number
  /** The height of the rows between this one and the drawn row above it. */
  gap: number
}

interface View {
  /** How far below the beginning of the list the view begins. */
  top: number
  height: number
}

/** `held` are rows that are drawn in any case. The returned `gap` is the height of the rows after the last drawn one. */
export function rowsToDraw(
  heights: Float64Array,
  view: View,
  held: Pick<ReadonlySet<number>, 'has'>,
): { rows: DrawnRow[]; gap: number } {
  const inView = Math.max(view.height, LEAST_VIEW_PX)
  const from = Math.min(Math.max(0, view.top), Math.max(0, sumOf(heights) - inView))
  const rows: DrawnRow[] = []
  let gap = 0
  let top = 0
  // This runs while the user scrolls, so it is one fast pass over plain numbers.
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
