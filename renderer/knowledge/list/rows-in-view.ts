// Which rows of the page list are drawn: ten thousand pages open as fast as a hundred. All rows have the same height,
// so their places need no measuring.

export const ROW_PX = 46
export const LABEL_PX = 32

/** Drawn above and below what is in view, so that scrolling shows no gap. */
const BEYOND_PX = 400

export interface View {
  top: number
  height: number
}

/** The rows to draw of a group that begins at `top`; those of `always` that belong to it are among them. */
export function rowsInView(count: number, top: number, view: View, always: number[]): number[] {
  const from = Math.max(0, Math.floor((view.top - BEYOND_PX - top) / ROW_PX))
  const to = Math.min(count, Math.ceil((view.top + view.height + BEYOND_PX - top) / ROW_PX))
  const rows = new Set(always.filter((row) => row >= 0 && row < count))
  for (let row = from; row < to; row++) rows.add(row)
  return [...rows].sort((one, other) => one - other)
}
