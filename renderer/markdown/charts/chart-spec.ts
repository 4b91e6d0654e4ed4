// Reads the JSON object that the assistant writes into a "chart" block. Only as much is kept as fits into a column of text.

import type { InterfaceLanguage, Texts } from '../../../src/shared/interface-language.ts'

const MAX_CATEGORIES = 12
const MAX_SERIES = 6

export interface Series {
  name: string
  /** One value for each label; null where none is given. */
  values: (number | null)[]
}

export interface ChartSpec {
  type: 'bar' | 'line'
  labels: string[]
  series: Series[]
  title?: string
  unit?: string
  /** How many of the labels aren't drawn, since there is no room for them. */
  leftOut: number
}

/** The name of the series in which the last ones are added up. */
export const OTHERS: Texts = { en: 'Other', zh: '其他' }

/** Returns null if the text doesn't describe a chart. */
export function parseSpec(raw: string, language: InterfaceLanguage): ChartSpec | null {
  let written: Record<string, unknown> | null
  try {
    written = JSON.parse(raw)
  } catch {
    return null
  }
  const { type, labels, series, title, unit } = written ?? {}
  if (type !== 'bar' && type !== 'line') return null
  if (!Array.isArray(labels) || !Array.isArray(series) || !labels.length || !series.length) return null
  if (!series.every(isSeries)) return null

  const shown = labels.slice(0, MAX_CATEGORIES).map(String)
  const all = series.map(({ name, values }) => ({ name, values: shown.map((_, at) => numberOf(values[at])) }))
  if (!all.some(({ values }) => values.some((value) => value !== null))) return null

  return {
    type,
    labels: shown,
    series: foldSeries(all, OTHERS[language]),
    ...(typeof title === 'string' && { title }),
    ...(typeof unit === 'string' && { unit }),
    leftOut: labels.length - shown.length,
  }
}

function isSeries(value: unknown): value is { name: string; values: unknown[] } {
  const { name, values } = (value ?? {}) as Record<string, unknown>
  return typeof name === 'string' && Array.isArray(values)
}

function numberOf(value: unknown): number | null {
  // Number('') is 0, but an empty text is no value.
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}

/** People can only tell a few colours apart, so further series are added up in one. */
function foldSeries(series: Series[], others: string): Series[] {
  if (series.length <= MAX_SERIES) return series
  const kept = series.slice(0, MAX_SERIES - 1)
  const folded = series.slice(MAX_SERIES - 1)
  const sumAt = (at: number) => {
    const values = folded.flatMap((one) => one.values[at] ?? [])
    return values.length ? values.reduce((sum, value) => sum + value, 0) : null
  }
  return [...kept, { name: others, values: kept[0]!.values.map((_, at) => sumAt(at)) }]
}
