// Works out where each part of a chart is drawn.

import { clip } from '../../../src/shared/text.ts'
import { labelIndices, niceTicks, shortNumber } from './chart-scale.ts'
import type { ChartSpec } from './chart-spec.ts'

// A chart is drawn in this size, and then scaled to the width of the text around it.
export const CHART_WIDTH = 640
export const CHART_HEIGHT = 240
/** The area inside the axes. */
export const PLOT = { left: 46, right: CHART_WIDTH - 12, top: 12, bottom: CHART_HEIGHT - 26 }

const MOST_CATEGORY_LABELS = 8
const BAR_GAP = 2

/** Where one value of one series is drawn. */
export interface Mark {
  category: string
  value: number
  /** The middle of the bar, or the point on the line. */
  x: number
  y: number
  /** Where the value is written as a number; null if it isn't written. */
  labelY: number | null
}

export function layOut({ type, labels, series }: ChartSpec) {
  const values = series.flatMap((one) => one.values).filter((value) => value !== null)
  const ticks = niceTicks(Math.min(0, ...values), Math.max(0, ...values))
  const [low, high] = [ticks[0]!, ticks.at(-1)!]
  const yOf = (value: number) => PLOT.bottom - ((value - low) / (high - low)) * (PLOT.bottom - PLOT.top)

  const band = (PLOT.right - PLOT.left) / labels.length
  const middleOf = (at: number) => PLOT.left + (at + 0.5) * band
  const labelEvery = Math.ceil(labels.length / MOST_CATEGORY_LABELS)

  const barWidth = Math.max(2, Math.min(24, (band * 0.72 - BAR_GAP * (series.length - 1)) / series.length))
  const barOffset = (nth: number) => (nth - (series.length - 1) / 2) * (barWidth + BAR_GAP)

  return {
    barWidth,
    baseY: yOf(0),
    ticks: ticks.map((tick) => ({ y: yOf(tick), text: shortNumber(tick) })),
    categories: labels
      .map((label, at) => ({ x: middleOf(at), text: clip(label, 12) }))
      .filter((_, at) => at % labelEvery === 0),
    marks: series.map((one, nth) => {
      const labelled = labelIndices(one.values)
      return one.values.flatMap((value, at): Mark[] => {
        if (value === null) return []
        const y = yOf(value)
        const labelY = type === 'line' ? y - 9 : value < 0 ? y + 12 : y - 4
        return [
          {
            category: labels[at]!,
            value,
            x: middleOf(at) + (type === 'bar' ? barOffset(nth) : 0),
            y,
            labelY: labelled.includes(at) ? labelY : null,
          },
        ]
      })
    }),
  }
}
