// What stands in the cells that a call for Google Sheets writes over or deletes.

import { list, record } from '../../../shared/untrusted.ts'
import { visible } from './events.ts'
import { lookUp } from './look-up.ts'

/** Models count rows from 1, and Google from 0: only the cells themselves tell which ones go. */
const TAKES_CELLS = ['deleteDimension', 'deleteRange', 'updateCells', 'repeatCell']

/** Returns their text, or null if it can't be read. */
export async function cellsGoneWith(call: Record<string, unknown>): Promise<string | null> {
  const { spreadsheetId, range } = record(call.params)
  const { data, ranges, requests } = record(call.json)
  const named = [range, ...list(data).map((one) => record(one).range), ...list(ranges)].filter(Boolean)
  const numbered = list(requests).flatMap((request) =>
    TAKES_CELLS.map((name) => record(record(record(request)[name]).range)).filter(
      ({ sheetId }) => sheetId !== undefined,
    ),
  )
  const dataFilters = [
    ...named.map((a1Range) => ({ a1Range })),
    ...numbered.map((one) => ({ gridRange: asGrid(one) })),
  ]
  if (dataFilters.length === 0) return ''
  const { valueRanges } = await lookUp('gws', 'run', {
    ...{
      service: 'sheets',
      resource: 'spreadsheets',
      sub_resource: 'values',
      method: 'batchGetByDataFilter',
    },
    ...{ params: { spreadsheetId }, json: { dataFilters } },
  })
  if (!Array.isArray(valueRanges)) return null
  const rows = valueRanges.flatMap((one) => list(record(record(one).valueRange).values))
  return visible(rows.map((row) => list(row).join(', ')).join('\n'))
}

/** Whole rows or columns, as the cells that they have. */
function asGrid({ dimension, startIndex, endIndex, ...range }: Record<string, unknown>): object {
  if (!dimension) return range
  const kind = dimension === 'COLUMNS' ? 'Column' : 'Row'
  return { ...range, [`start${kind}Index`]: startIndex, [`end${kind}Index`]: endIndex }
}
