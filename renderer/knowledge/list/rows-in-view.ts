// Decides which rows of the page list are drawn, so that ten thousand pages open as fast as a hundred. All rows have the same
// height, so nothing has to be measured.

export const ROW_PX = 46
export const LABEL_PX = 32

/** The height that is drawn above and below the view, so that scrolling shows no gap. */
const BEYOND_PX = 400

/** The part of the list that is in view. */
export interface View {
  top: number
  height: number
}

/** Returns which rows to draw of a group that begins at `top`. They include those of `always` that exist in the group. */
export function rowsInView(count: number, top: number, view: View, always: number[]): number[] {
  const from = Math.max(0, Math.floor((view.top - BEYOND_PX - top) / ROW_PX))
  const to = Math.min(count, Math.ceil((view.top + view.height + BEYOND_PX - top) / ROW_PX))
  const rows = new Set(always.filter((row) => row >= 0 && row < count))
  for (let row = from; row < to; row++) rows.add(row)
  return [...rows].sort((one, other) => one - other)
}
