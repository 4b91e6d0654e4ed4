// Returns the values of a workbook's cells as a spreadsheet program shows them. Dates are stored as numbers of days
// since 1900, and only the format of the cell says that it contains a date.

import { pad2 } from '../../../shared/two-digits.ts'
import { attribute, markupPieces } from './markup.ts'

type Kind = 'number' | 'percent' | 'date' | 'time' | 'moment' | 'duration'

/** The formats that exist in every workbook, by their ids. */
const BUILT_IN: [first: number, last: number, kind: Kind][] = [
  [9, 10, 'percent'],
  [14, 17, 'date'],
  [18, 21, 'time'],
  [22, 22, 'moment'],
  [27, 31, 'date'],
  [32, 35, 'time'],
  [36, 36, 'date'],
  [45, 45, 'time'],
  [46, 46, 'duration'],
  [47, 47, 'time'],
  [50, 54, 'date'],
  [55, 56, 'time'],
  [57, 58, 'date'],
]

const formatId = attribute('numFmtId')
const formatCode = attribute('formatCode')

/**
 * Returns what kind of value each style of the workbook shows. Cells refer to styles by their position in this list.
 */
export function styleKinds(xml: string): Kind[] {
  const own = new Map<string, Kind>()
  const kinds: Kind[] = []
  let areForCells = false
  for (const piece of markupPieces(xml)) {
    if (typeof piece === 'string') continue
    const { name, isEnd } = piece
    if (name === 'cellXfs') areForCells = !isEnd
    else if (name === 'numFmt' && !isEnd) own.set(formatId(piece), kindOfCode(formatCode(piece)))
    else if (name === 'xf' && !isEnd && areForCells) {
      const id = formatId(piece)
      const known = BUILT_IN.find(([first, last]) => first <= Number(id) && Number(id) <= last)
      kinds.push(own.get(id) ?? known?.[2] ?? 'number')
    }
  }
  return kinds
}

/**
 * Returns what kind of value a format such as "yyyy-mm-dd;@" shows. Letters in quotes or after a backslash are shown as
 * they are, and colours are in brackets.
 */
function kindOfCode(code: string): Kind {
  const signs = code.split(';', 1)[0]!.replace(/"[^"]*"|[\\_*]./g, '')
  if (/\[(?:h+|m+|s+)\]/i.test(signs)) return 'duration'
  const letters = signs.replace(/\[[^[\]]*\]/g, '')
  if (letters.includes('%')) return 'percent'
  const hasTime = /[hs]/i.test(letters)
  if (/[yd]|g{2}/i.test(letters)) return hasTime ? 'moment' : 'date'
  if (hasTime) return 'time'
  return /m/i.test(letters) ? 'date' : 'number'
}

const DAY_SECONDS = 86_400
/** The number that a workbook has for 1970-01-01. Some workbooks count their days from 1904. */
const EPOCH_DAY = 25_569
const EPOCH_DAY_1904 = 24_107
const LAST_DAY = 2_958_465

/** Returns a number as its cell shows it. All dates are written as "2026-10-08" and all times as "14:30". */
export function shownNumber(written: string, kind: Kind, countsFrom1904: boolean): string {
  const value = Number(written)
  if (!written.trim() || !Number.isFinite(value)) return written
  // Spreadsheets show 15 digits. The digits after them are rounding errors, as in 0.30000000000000004.
  const rounded = (number: number) => String(Number(number.toPrecision(15)))
  if (kind === 'number') return /\d{3}\.?\d{13}|\.\d{15}/.test(written) ? rounded(value) : written
  if (kind === 'percent') return `${rounded(Number((value * 100).toPrecision(12)))}%`
  if (value < 0 || value > LAST_DAY) return written
  const seconds = Math.round(value * DAY_SECONDS)
  if (kind === 'duration') return clock(Math.floor(seconds / 3600), seconds)
  const time = clock(Math.floor(seconds / 3600) % 24, seconds)
  if (kind === 'time') return time
  // The first spreadsheet programs treated 1900 as a leap year, and all others still do, so earlier days are off by
  // one.
  const missing = !countsFrom1904 && value < 60 ? 1 : 0
  const day = Math.floor(seconds / DAY_SECONDS) - (countsFrom1904 ? EPOCH_DAY_1904 : EPOCH_DAY) + missing
  const date = new Date(day * DAY_SECONDS * 1000).toISOString().slice(0, 10)
  return kind === 'date' ? date : `${date} ${time}`
}

function clock(hours: number, seconds: number): string {
  const rest = seconds % 60
  return `${pad2(hours)}:${pad2(Math.floor(seconds / 60) % 60)}${rest ? `:${pad2(rest)}` : ''}`
}
