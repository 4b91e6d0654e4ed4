// The text of Word, PowerPoint and Excel files: zip archives of XML parts.

import { inOneLine } from '../../../shared/text.ts'
import { attribute, decodeXmlEntities, markupPieces, type Tag, withoutGaps } from './markup.ts'
import { zipEntries } from './zip-entries.ts'

/** Nobody keeps more of a document, and a small workbook can repeat one long text a million times. */
const ENOUGH_CHARS = 1_000_000

export function extractDocxText(file: Buffer): string {
  const part = zipEntries(file, (name) => name === 'word/document.xml').get('word/document.xml')
  if (!part) throw new Error('word/document.xml not found')
  return shownText(part.toString('utf8'))
}

/**
 * What hides text that is not shown where it stands: positions of tabs, the second form that older programs read, the
 * old place of moved text, numbers that stand on every slide, how a word is spoken.
 */
const HIDING = new Set(['tabs', 'tabLst', 'Fallback', 'moveFrom', 'fld', 'rPh'])

function* visiblePieces(xml: string): Generator<string | Tag> {
  let hiddenBy = 0
  for (const piece of markupPieces(xml)) {
    if (typeof piece !== 'string' && HIDING.has(piece.name)) {
      if (!piece.isEmpty) hiddenBy += piece.isEnd ? -1 : 1
    } else if (!hiddenBy) yield piece
  }
}

/** Only elements named "t" hold what a reader sees; field codes, deleted text and positions stand in others. */
function shownText(xml: string): string {
  let text = ''
  let isShown = false
  for (const piece of visiblePieces(xml)) {
    if (typeof piece === 'string') {
      if (isShown) text += decodeXmlEntities(piece)
      continue
    }
    const { name, isEnd, isEmpty } = piece
    if (name === 't') isShown = !isEnd && !isEmpty
    else if (name === 'tab' && !isEnd) text += '\t'
    else if (name === 'br' && !isEnd) text += '\n'
    // "2026-2027" is often written with one, so that it stays on one line.
    else if (name === 'noBreakHyphen' && !isEnd) text += '-'
    else if (name === 'p' && isEnd) text += '\n'
    if (text.length > ENOUGH_CHARS) break
  }
  return withoutGaps(text)
}

const SLIDE = /^ppt\/slides\/slide(\d+)\.xml$/
const SLIDE_LINKS = /^ppt\/slides\/_rels\/slide\d+\.xml\.rels$/
const SLIDE_NOTES = /^ppt\/notesSlides\/notesSlide\d+\.xml$/

export function extractPptxText(file: Buffer): string {
  const parts = zipEntries(file, (name) => [SLIDE, SLIDE_LINKS, SLIDE_NOTES].some((kind) => kind.test(name)))
  const slides = numbered(parts, SLIDE)
  if (slides.length === 0) throw new Error('no slides found in this presentation')
  const sections: string[] = []
  for (const { number, part } of slides) {
    const notes = shownText(parts.get(notesOf(number, parts))?.toString('utf8') ?? '')
    sections.push(`## Slide ${number}\n${shownText(part.toString('utf8'))}`)
    if (notes) sections.push(`Notes: ${notes}`)
  }
  return sections.join('\n\n').trim()
}

/** Notes are numbered by themselves: which slide they belong to only the slide's links tell. */
function notesOf(slide: number, parts: Map<string, Buffer>): string {
  const links = parts.get(`ppt/slides/_rels/slide${slide}.xml.rels`)
  if (!links) return `ppt/notesSlides/notesSlide${slide}.xml`
  const target = linksIn(links).find((link) => link.target.includes('notesSlides/'))?.target
  return `ppt/notesSlides/${target?.split('/').at(-1)}`
}

const SHEET = /^xl\/worksheets\/sheet(\d+)\.xml$/
const SHARED_TEXTS = 'xl/sharedStrings.xml'
const WORKBOOK = 'xl/workbook.xml'
const WORKBOOK_LINKS = 'xl/_rels/workbook.xml.rels'

export function extractXlsxText(file: Buffer): string {
  const parts = zipEntries(
    file,
    (name) => SHEET.test(name) || [SHARED_TEXTS, WORKBOOK, WORKBOOK_LINKS].includes(name),
  )
  const shared = sharedTexts(parts.get(SHARED_TEXTS))
  const nameOf = sheetNames(parts.get(WORKBOOK), parts.get(WORKBOOK_LINKS))
  const sections: string[] = []
  let length = 0
  for (const { number, part } of numbered(parts, SHEET)) {
    const rows = rowsOf(part.toString('utf8'), shared, ENOUGH_CHARS - length)
    if (number === 0 || rows.length === 0) continue
    const section = `## ${nameOf(number)}\n${rows.join('\n')}`
    sections.push(section)
    length += section.length
    if (length > ENOUGH_CHARS) break
  }
  if (sections.length === 0) throw new Error('no cell data found in this workbook')
  return sections.join('\n\n').trim()
}

/** Texts that cells share stand in a list of their own. */
function sharedTexts(part?: Buffer): string[] {
  const texts: string[] = []
  let text = ''
  let isShown = false
  for (const piece of visiblePieces(part?.toString('utf8') ?? '')) {
    if (typeof piece === 'string') {
      if (isShown) text += piece
      continue
    }
    const { name, isEnd, isEmpty } = piece
    if (name === 't') isShown = !isEnd && !isEmpty
    else if (name === 'si' && (isEnd || isEmpty)) {
      texts.push(decodeXmlEntities(text))
      text = ''
    }
  }
  return texts
}

const cellType = attribute('t')

/** Each row with its cells parted by tabs; rows without any text are left out. */
function rowsOf(xml: string, shared: string[], enough: number): string[] {
  const rows: string[] = []
  let length = 0
  let cells: string[] = []
  let type = ''
  let written = ''
  let isValue = false
  for (const piece of visiblePieces(xml)) {
    if (typeof piece === 'string') {
      if (isValue) written += piece
      continue
    }
    const { name, isEnd, isEmpty } = piece
    if (name === 'v' || name === 't') isValue = !isEnd && !isEmpty
    else if (name === 'c') {
      if (!isEnd) {
        type = cellType(piece)
        written = ''
      }
      if (!isEnd && !isEmpty) continue
      const text = type === 's' ? (shared[Number(written || Number.NaN)] ?? '') : decodeXmlEntities(written)
      cells.push(inOneLine(text))
      length += text.length + 1
    } else if (name === 'row' && isEnd) {
      if (cells.some(Boolean)) rows.push(cells.join('\t'))
      cells = []
      if (length > enough) break
    }
  }
  return rows
}

const sheetName = attribute('name')
const linkId = attribute('id')

/** A chart can have a sheet of its own, so a sheet's place in the workbook says nothing about the number of its file. */
function sheetNames(workbook?: Buffer, links?: Buffer): (number: number) => string {
  const sheets = [...markupPieces(workbook?.toString('utf8') ?? '')]
    .filter((piece) => typeof piece !== 'string')
    .filter(({ name, isEnd }) => name === 'sheet' && !isEnd)
    .map((sheet) => ({ name: sheetName(sheet), id: linkId(sheet) }))
  const targets = links ? linksIn(links) : null
  return (number) => {
    const id = targets?.find(({ target }) => target.endsWith(`worksheets/sheet${number}.xml`))?.id
    const sheet = targets ? sheets.find((one) => one.id === id) : sheets[number - 1]
    return sheet?.name || `Sheet ${number}`
  }
}

const linkTarget = attribute('Target')
const ownId = attribute('Id')

/** To which other parts of its archive a part points. */
function linksIn(part: Buffer): { id: string; target: string }[] {
  return [...markupPieces(part.toString('utf8'))]
    .filter((piece) => typeof piece !== 'string')
    .filter(({ name, isEnd }) => name === 'Relationship' && !isEnd)
    .map((link) => ({ id: ownId(link), target: linkTarget(link) }))
}

/** The parts of one kind in the order of the numbers in their names. */
function numbered(parts: Map<string, Buffer>, kind: RegExp): { number: number; part: Buffer }[] {
  return [...parts]
    .flatMap(([name, part]) => {
      const number = kind.exec(name)?.[1]
      return number ? [{ number: Number(number), part }] : []
    })
    .sort((one, other) => one.number - other.number)
}
