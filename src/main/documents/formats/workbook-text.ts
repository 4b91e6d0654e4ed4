// Gets the text out of Excel files, which are zip archives with XML files.

import { inOneLine } from '../../../shared/text.ts'
import { shownNumber, styleKinds } from './cell-values.ts'
import { attribute, decodeXmlEntities, type Tag } from './markup.ts'
import { elementsIn, linksIn, numbered, visiblePieces } from './office-parts.ts'
import { zipEntries } from './zip-entries.ts'

/** Reading stops here: even a small workbook can repeat one long text a million times. */
const ENOUGH_CHARS = 1_000_000

const SHEET = /^xl\/worksheets\/sheet(\d+)\.xml$/
const SHARED_TEXTS = 'xl/sharedStrings.xml'
const STYLES = 'xl/styles.xml'
const WORKBOOK = 'xl/workbook.xml'
const WORKBOOK_LINKS = 'xl/_rels/workbook.xml.rels'

export function extractXlsxText(file: Buffer): string {
  const parts = zipEntries(
    file,
    (name) => SHEET.test(name) || [SHARED_TEXTS, STYLES, WORKBOOK, WORKBOOK_LINKS].includes(name),
  )
  const xmlOf = (name: string) => parts.get(name)?.toString('utf8') ?? ''
  const known: Known = {
    shared: sharedTexts(xmlOf(SHARED_TEXTS)),
    kinds: styleKinds(xmlOf(STYLES)),
    countsFrom1904: /<(?:\w+:)?workbookPr\s[^<>]*\bdate1904="(?:1|true)"/.test(xmlOf(WORKBOOK)),
  }
  const nameOf = sheetNames(parts.get(WORKBOOK), parts.get(WORKBOOK_LINKS))
  const sections: string[] = []
  let length = 0
  for (const { number, part } of numbered(parts, SHEET)) {
    const rows = rowsOf(part.toString('utf8'), known, ENOUGH_CHARS - length)
    if (number === 0 || rows.length === 0) continue
    const section = `## ${nameOf(number)}\n${rows.join('\n')}`
    sections.push(section)
    length += section.length
    if (length > ENOUGH_CHARS) break
  }
  if (sections.length === 0) throw new Error('no cell data found in this workbook')
  return sections.join('\n\n').trim()
}

/** Returns the list of texts to which cells refer by their position in it. */
function sharedTexts(xml: string): string[] {
  const texts: string[] = []
  let text = ''
  for (const piece of visiblePieces(xml)) {
    if (typeof piece === 'string') text += piece
    else if (piece.name === 'si' && (piece.isEnd || piece.isEmpty)) {
      texts.push(decodeXmlEntities(text))
      text = ''
    }
  }
  return texts
}

/** The parts of the workbook that are needed to read its cells. */
interface Known {
  shared: string[]
  kinds: ReturnType<typeof styleKinds>
  countsFrom1904: boolean
}

const cellType = attribute('t')
const cellPlace = attribute('r')
const cellStyle = attribute('s')

/** Returns a line for each row with text, in which tabs separate the cells. Stops after about `enough` characters. */
function rowsOf(xml: string, known: Known, enough: number): string[] {
  const rows: string[] = []
  let length = 0
  let cells: string[] = []
  let cell: Tag | null = null
  let written = ''
  for (const piece of visiblePieces(xml)) {
    if (typeof piece === 'string') {
      written += piece
      continue
    }
    const { name, isEnd, isEmpty } = piece
    if (name === 'c') {
      if (!isEnd) {
        cell = piece
        written = ''
      }
      if ((!isEnd && !isEmpty) || !cell) continue
      const skipped = columnOf(cellPlace(cell)) - cells.length
      for (let left = skipped; left > 0; left--) cells.push('')
      const text = shownCell(cell, written, known)
      cells.push(inOneLine(text))
      length += text.length + 1 + Math.max(0, skipped)
    } else if (name === 'row' && isEnd) {
      if (cells.some(Boolean)) rows.push(cells.join('\t'))
      cells = []
      if (length > enough) break
    }
  }
  return rows
}

/**
 * Returns the column of a cell, counted from 0, by its place such as "B1". Files usually leave out empty cells, so
 * counting the cells wouldn't do. Returns 0 for a cell without a place.
 */
function columnOf(place: string): number {
  const letters = /^[A-Z]{1,3}(?=\d)/.exec(place)?.[0] ?? 'A'
  return [...letters].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

function shownCell(cell: Tag, written: string, { shared, kinds, countsFrom1904 }: Known): string {
  switch (cellType(cell)) {
    case 's':
      return shared[Number(written || Number.NaN)] ?? ''
    case 'b':
      return written === '1' ? 'TRUE' : 'FALSE'
    case '':
    case 'n':
      return shownNumber(written, kinds[Number(cellStyle(cell))] ?? 'number', countsFrom1904)
    default:
      return decodeXmlEntities(written)
  }
}

const sheetName = attribute('name')
const linkId = attribute('id')

/**
 * Returns a function that knows the name of a sheet by the number of its file. That number can differ from the position
 * of the sheet, since charts can be sheets too, so the links of the workbook decide.
 */
function sheetNames(workbook?: Buffer, links?: Buffer): (number: number) => string {
  const sheets = elementsIn(workbook, 'sheet').map((sheet) => ({ name: sheetName(sheet), id: linkId(sheet) }))
  const targets = links ? linksIn(links) : null
  return (number) => {
    const id = targets?.find(({ target }) => target.endsWith(`worksheets/sheet${number}.xml`))?.id
    const sheet = targets ? sheets.find((one) => one.id === id) : sheets[number - 1]
    return sheet?.name || `Sheet ${number}`
  }
}
