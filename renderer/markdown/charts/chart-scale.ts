// The arithmetic of a chart: the steps of its axis, how its numbers are written, and which points get a number.

/** Returns the values at the lines of the axis: about four round steps (of 1, 2, 5, 10 ...) that cover the range. */
export function niceTicks(min: number, max: number): number[] {
  const top = max === min ? min + 1 : max
  const rough = (top - min) / 4
  const magnitude = 10 ** Math.floor(Math.log10(rough))
  const step = magnitude * [1, 2, 5, 10].find((factor) => factor >= rough / magnitude)!
  const first = Math.floor(min / step)
  const last = Math.ceil(top / step)
  // Multiplying avoids the rounding errors of repeated addition, and `|| 0` turns -0 into 0.
  return Array.from({ length: last - first + 1 }, (_, at) => (first + at) * step || 0)
}

const PLAIN = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2, signDisplay: 'negative' })
const SCALES = [
  { from: 1e9, unit: 1e9, suffix: 'B' },
  { from: 1e6, unit: 1e6, suffix: 'M' },
  { from: 1e4, unit: 1e3, suffix: 'K' },
]

/** Writes a number briefly: "9,999", "1.5M". */
export function shortNumber(value: number): string {
  const scale = SCALES.find(({ from }) => Math.abs(value) >= from)
  if (!scale) return PLAIN.format(value)
  const scaled = value / scale.unit
  return `${Number(scaled.toFixed(Math.abs(scaled) >= 100 ? 0 : 1))}${scale.suffix}`
}

const MOST_LABELLED = 8

/** Returns the indices of the values to write as numbers: all if there are few, else the first, last, highest and lowest. */
export function labelIndices(values: (number | null)[]): number[] {
  const known = values.flatMap((value, at) => (value === null ? [] : [{ value, at }]))
  if (known.length <= MOST_LABELLED) return known.map(({ at }) => at)
  const highest = known.reduce((best, point) => (point.value > best.value ? point : best))
  const lowest = known.reduce((best, point) => (point.value < best.value ? point : best))
  return [...new Set([known[0]!.at, known.at(-1)!.at, highest.at, lowest.at])]
}

/** Returns the SVG path of a bar from the baseline to its value. Only the corners at the value are round. */
export function barPath(x: number, width: number, baseY: number, valueY: number): string {
  const height = Math.abs(valueY - baseY)
  const radius = Math.min(4, width / 2, height)
  if (radius <= 0.5) return `M${x},${baseY}V${valueY}H${x + width}V${baseY}Z`
  const towardsBase = valueY < baseY ? radius : -radius
  return (
    `M${x},${baseY}V${valueY + towardsBase}Q${x},${valueY} ${x + radius},${valueY}` +
    `H${x + width - radius}Q${x + width},${valueY} ${x + width},${valueY + towardsBase}V${baseY}Z`
  )
}
