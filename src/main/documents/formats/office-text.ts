// The text of Word and PowerPoint files: zip archives of XML parts.

import { attribute, decodeXmlEntities, type Tag, withoutGaps } from './markup.ts'
import { linksIn, numbered, visiblePieces } from './office-parts.ts'
import { zipEntries } from './zip-entries.ts'

/** Nobody keeps more of a document. */
const ENOUGH_CHARS = 1_000_000

const MAIN_PART = /^word\/document\d*\.xml$/
const NOTES = ['word/footnotes.xml', 'word/endnotes.xml']

export function extractDocxText(file: Buffer): string {
  const parts = zipEntries(file, (name) => MAIN_PART.test(name) || NOTES.includes(name))
  const part = [...parts].find(([name]) => MAIN_PART.test(name))?.[1]
  if (!part) throw new Error('word/document.xml not found')
  const [footnotes, endnotes] = NOTES.map((name) => notesIn(parts.get(name)))
  const notes: string[] = []
  const text = shownText(part.toString('utf8'), (tag) => {
    const known = { footnoteReference: footnotes, endnoteReference: endnotes }[tag.name]
    const note = known?.get(noteId(tag))
    return note ? `[${notes.push(note)}]` : ''
  })
  return [text, ...notes.map((note, at) => `[${at + 1}] ${note}`)].join('\n').trim()
}

const noteId = attribute('id')

/** Footnotes, or the notes at the end, by their numbers in the file. */
function notesIn(part?: Buffer): Map<string, string> {
  const [, ...notes] = (part?.toString('utf8') ?? '').split(/<(?=(?:\w+:)?(?:foot|end)note[\s>])/)
  return new Map(notes.map((xml) => [noteIdIn(xml), shownText(`<${xml}`)]))
}

function noteIdIn(xml: string): string {
  return noteId({ name: '', isEnd: false, isEmpty: false, inside: xml.slice(0, xml.indexOf('>')) })
}

/**
 * Only elements named "t" hold what a reader sees; field codes, deleted text and positions stand in others. A row of a table
 * becomes a line with its cells parted by tabs. `mark` is what a tag of another kind shows.
 */
function shownText(xml: string, mark: (tag: Tag) => string = () => ''): string {
  let text = ''
  let isShown = false
  let depth = 0
  /** What parts the next words of a cell from those before it. */
  let gap = ''
  const add = (words: string) => {
    text += gap + words
    gap = ''
  }
  for (const piece of visiblePieces(xml)) {
    if (typeof piece === 'string') {
      if (isShown) add(decodeXmlEntities(piece))
      continue
    }
    const { name, isEnd, isEmpty } = piece
    if (name === 't') isShown = !isEnd && !isEmpty
    else if (name === 'tab' && !isEnd) add('\t')
    // "2026-2027" is often written with one, so that it stays on one line.
    else if (name === 'noBreakHyphen' && !isEnd) add('-')
    else if (name === 'tc' && !isEmpty) {
      depth = Math.max(0, depth + (isEnd ? -1 : 1))
      if (isEnd && depth === 0) gap = ''
      if (isEnd) text += depth === 0 ? '\t' : ''
    } else if (name === 'tc') text += depth === 0 ? '\t' : ''
    else if ((name === 'p' && isEnd) || ((name === 'br' || name === 'cr') && !isEnd)) {
      if (depth > 0) gap = ' '
      else text += '\n'
    } else if (name === 'tr' && isEnd && depth === 0) text += '\n'
    else if (!isEnd) text += mark(piece)
    if (text.length > ENOUGH_CHARS) break
  }
  return withoutGaps(text.replace(/\t(?=\n|$)/g, ''))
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
