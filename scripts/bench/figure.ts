// The results of measurements. Most have a yardstick: similar work without Ombrel, measured at the same time. On a busy
// computer both are slower, so their ratio stays comparable.

import { markProgress } from './progress.ts'

export interface Figure {
  name: string
  value: number
  unit: 'ms' | 'MB' | 'KB' | '%'
  yardstick?: { name: string; value: number }
  /** The most that is allowed: a multiple of the yardstick, or an amount in `unit` if there is no yardstick. */
  limit?: number
}

/** Whether a figure is within its limit. Null if it has none. */
export function isWithinLimit({ value, yardstick, limit }: Figure): boolean | null {
  return limit === undefined ? null : value / (yardstick?.value ?? 1) <= limit
}

/** Returns the line that the console shows for a figure. */
export function lineOf(figure: Figure): string {
  const { name, value, unit, yardstick, limit } = figure
  const isWithin = isWithinLimit(figure)
  const mark = isWithin === null ? ' ' : isWithin ? '✓' : '✗'
  const compared = yardstick && `${yardstick.name}: ${amount(yardstick.value, unit)}`
  const ratio = yardstick && `${(value / yardstick.value).toFixed(2)} ×`
  const allowed = limit !== undefined && `at most ${yardstick ? `${limit} ×` : amount(limit, unit)}`
  const columns = [
    mark,
    name.padEnd(60),
    amount(value, unit).padStart(9),
    (compared || '').padEnd(34),
    (ratio || '').padStart(7),
    allowed || '',
  ]
  return columns.join('  ').trimEnd()
}

function amount(value: number, unit: Figure['unit']): string {
  return `${value.toFixed(value < 10 ? 2 : 0)} ${unit}`
}

function median(values: number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)]!
}

/** Runs all measurements one after the other, for several rounds, and returns the median of each. */
export async function medians<Name extends string>(
  rounds: number,
  measurements: Record<Name, () => Promise<number>>,
): Promise<Record<Name, number>> {
  const names = Object.keys(measurements) as Name[]
  const taken = Object.fromEntries(names.map((name) => [name, [] as number[]])) as Record<Name, number[]>
  // The first round doesn't count, since it fills the caches.
  for (let round = 0; round <= rounds; round++) {
    for (const name of names) {
      markProgress()
      const value = await measurements[name]()
      if (round > 0) taken[name].push(value)
    }
  }
  return Object.fromEntries(names.map((name) => [name, median(taken[name])])) as Record<Name, number>
}

/** Returns a measurement for `medians`: how many milliseconds a function takes. */
export function timeOf(run: () => unknown): () => Promise<number> {
  return async () => {
    const began = performance.now()
    await run()
    return performance.now() - began
  }
}
