// Gets the text out of Word and PowerPoint files, which are zip archives with XML files.

import { clamp } from '../../../shared/clamp.ts'
import { attribute, decodeXmlEntities, type Tag, withoutGaps } from './markup.ts'
import { linksIn, numbered, visiblePieces } from './office-parts.ts'
import { zipEntries } from './zip-entries.ts'

/** Reading stops here. A knowledge page contains less than that. */
const ENOUGH_CHARS = 1_000_000

const MAIN_PART = /^word\/document\d*\.xml$/
/** The files with the footnotes and endnotes, by the tags that refer to them. */
const NOTES = { footnoteReference: 'word/footnotes.xml', endnoteReference: 'word/endnotes.xml' }

export function extractDocxText(file: Buffer): string {
  const parts = zipEntries(file, (name) => MAIN_PART.test(name) || Object.values(NOTES).includes(name))
  const part = [...parts].find(([name]) => MAIN_PART.test(name))?.[1]
  if (!part) throw new Error('word/document.xml not found')
  const known = new Map(
    Object.entries(NOTES).map(([reference, name]) => [reference, notesIn(parts.get(name))]),
  )
  const notes: string[] = []
  const text = shownText(part.toString('utf8'), (tag) => {
    const note = known.get(tag.name)?.get(noteId(tag))
    return note ? `[${notes.push(note)}]` : ''
  })
  return [text, ...notes.map((note, at) => `[${at + 1}] ${note}`)].join('\n').trim()
}

const noteId = attribute('id')

/** Returns the footnotes or endnotes of a document, by their ids. */
function notesIn(part?: Buffer): Map<string, string> {
  const [, ...notes] = (part?.toString('utf8') ?? '').split(/<(?=(?:\w+:)?(?:foot|end)note[\s>])/)
  return new Map(notes.map((xml) => [noteIdIn(xml), shownText(`<${xml}`)]))
}

function noteIdIn(xml: string): string {
  return noteId({ name: '', isEnd: false, isEmpty: false, inside: xml.slice(0, xml.indexOf('>')) })
}

/**
 * Returns the text that is shown. Each row of a table becomes a line, in which tabs separate the cells. `mark` returns
 * the text for any other tag, such as the number of a footnote.
 */
function shownText(xml: string, mark: (tag: Tag) => string = () => ''): string {
  let text = ''
  /** A space between two paragraphs of one cell. Added only when more text follows in that cell. */
  let gap = ''
  /**
   * How many cells the current place is in: a cell can contain another table. Only the outer table gets rows and tabs.
   */
  let depth = 0
  /** How many columns the current cell covers. */
  let columns = 1
  const add = (words: string) => {
    text += gap + words
    gap = ''
  }
  const enterOrLeaveCell = ({ isEnd, isEmpty }: Tag) => {
    if (!isEnd && !isEmpty) {
      depth += 1
      if (depth === 1) columns = 1
      return
    }
    if (isEnd) depth = Math.max(0, depth - 1)
    if (depth > 0) return
    gap = ''
    text += '\t'.repeat(isEnd ? columns : 1)
  }
  for (const piece of visiblePieces(xml)) {
    if (typeof piece === 'string') {
      add(decodeXmlEntities(piece))
      continue
    }
    const { name, isEnd } = piece
    if (name === 'tc') enterOrLeaveCell(piece)
    else if (name === 'tr' && isEnd && depth === 0) text += '\n'
    else if (isEnd ? name === 'p' : BREAKS.has(name)) {
      if (depth > 0) gap = ' '
      else text += '\n'
    } else if (!isEnd) {
      const sign = SIGNS.get(name) ?? mark(piece)
      if (sign) add(sign)
      if (name === 'gridSpan' && depth === 1) columns = columnsOf(piece)
    }
    if (text.length > ENOUGH_CHARS) break
  }
  return withoutGaps(text.replace(/\t(?=\n|$)/g, ''))
}

const BREAKS = new Set(['br', 'cr'])
/** The characters that some tags stand for. Word has a special hyphen that keeps "2026-2027" on one line. */
const SIGNS = new Map([
  ['tab', '\t'],
  ['noBreakHyphen', '-'],
])

const columnCount = attribute('val')
/** Word allows at most this many. */
const MOST_COLUMNS = 63

function columnsOf(tag: Tag): number {
  return clamp(Math.floor(Number(columnCount(tag))) || 1, 1, MOST_COLUMNS)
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

/**
 * Returns the name of the part with the notes of a slide. Its number can differ from the slide's, so the links decide.
 */
function notesOf(slide: number, parts: Map<string, Buffer>): string {
  const links = parts.get(`ppt/slides/_rels/slide${slide}.xml.rels`)
  if (!links) return `ppt/notesSlides/notesSlide${slide}.xml`
  const target = linksIn(links).find((link) => link.target.includes('notesSlides/'))?.target
  return `ppt/notesSlides/${target?.split('/').at(-1)}`
}
