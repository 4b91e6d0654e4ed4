// The text that was on the screen during a meeting. Text recognition also reads toolbars, clocks and tabs, and takes
// other things for letters: this file decides which lines a person would call readable, and cleans the text of a
// finished meeting. The stored file is a list of captures, each with a header such as "[05:13] Zoom Meeting" and the
// lines that were new then.

import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import { SCREEN_TEXT_HEADER } from '../../shared/meetings/screen-text-header.ts'
import { inOneLine, NO_LETTERS } from '../../shared/text.ts'
import { countEastAsian } from '../../shared/words/east-asian.ts'
import { sizeOf } from '../foundation/read-folder.ts'
import { readText } from '../foundation/read-text.ts'
import { existingFolder } from './meeting-folders.ts'

const HEADING = `# On screen

_Text Ombrel read off the shared screen during the meeting (on-device OCR). Times are the meeting clock._
`
const MAX_BYTES = 300 * 1024

/** A line in a chat on the screen may begin like the header of a capture: "[10:32] Anna: …". */
const LIKE_HEADER = /^\s*\[(\d{2,3}:\d{2})\]/

/** Returns the readable text from the screen of a finished meeting; empty when there is none. */
export function readScreenText(folder: string): string {
  const captured = readText(screenTextPath(folder))
  const readable = hasCapture(captured) ? dropFrequentLines(cleanScreenText(captured)) : ''
  return hasCapture(readable) ? readable : ''
}

function screenTextPath(folder: string): string {
  return join(folder, 'screen-text.md')
}

/** Adds new lines from the screen of a running meeting. Returns false when its file is full. */
export function appendCapture(id: string, header: string, lines: string[]): boolean {
  const path = screenTextPath(existingFolder(id))
  const size = sizeOf(path)
  const read = lines.map((line) => line.replace(LIKE_HEADER, '$1'))
  const capture = `${size === 0 ? HEADING : ''}\n${header}\n${read.join('\n')}\n`
  if (size + Buffer.byteLength(capture) > MAX_BYTES) return false
  appendFileSync(path, capture)
  return true
}

function hasCapture(document: string): boolean {
  return /\n\[\d{2,3}:\d{2}\]/.test(document)
}

export function normalizeLine(text: string): string {
  return inOneLine(text)
}

/** Returns a key that is the same for lines that differ only in bullets, punctuation, spaces or case. */
export function lineKey(text: string): string {
  return text.toLowerCase().replace(NO_LETTERS, '')
}

// A word as people write it, with a bullet before it or a mark after it: "delivery", "Don't", "GitHub", "ASAP".
const WORD = /^[•–—*·-]*(?:[A-Z]?[a-z]{2,}(?:['’][a-z]+)?|(?:[A-Z][a-z]+)+|[A-Z]{2,6})[.,:;!?)]?$/

export function isReadableScreenLine(text: string): boolean {
  const line = normalizeLine(text)
  if (line.length < 2) return false
  if (SCREEN_TEXT_HEADER.test(line)) return true
  if (isTabStrip(line)) return false

  const compact = line.replaceAll(' ', '')
  const digits = count(compact, /\p{N}/gu)
  const characters = digits + count(compact, /\p{L}/gu)
  const cjk = countEastAsian(compact)
  if (characters / compact.length < 0.6) return false
  if (cjk === 0 && digits / characters > 0.5) return false
  if (cjk >= 2) return true

  const parts = line.split(' ')
  const words = parts.filter((part) => WORD.test(part)).length
  return parts.length < 3 ? words === parts.length : words >= 2 && words / parts.length >= 0.4
}

/** Whether a line is the tab bar of a browser: titles with bars between them, or each with the cross that closes it. */
function isTabStrip(line: string): boolean {
  return count(line, / \| /g) >= 2 || count(line, /(?:^| )x(?: |$)/gi) >= 2
}

function count(text: string, pattern: RegExp): number {
  return text.match(pattern)?.length ?? 0
}

/** Divides a document into the text above the first capture and the captures, each with its header and its lines. */
function takeApart(document: string): { heading: string[]; captures: string[][] } {
  const blocks = document.split(/\n(?=\[\d{2,3}:\d{2}\])/).map((block) => block.split('\n'))
  const isCapture = ([first]: string[]) => SCREEN_TEXT_HEADER.test(first!)
  return { heading: blocks.filter((block) => !isCapture(block)).flat(), captures: blocks.filter(isCapture) }
}

/** Removes the lines that are not readable, and captures without any other line. */
export function cleanScreenText(document: string): string {
  const { heading, captures } = takeApart(document)
  let last = ''
  const isNews = (line: string) => {
    if (line === last || !isReadableScreenLine(line)) return false
    last = line
    return true
  }
  const cleaned = captures.flatMap(([header, ...lines]) => {
    const news = lines.map((line) => line.trim()).filter(isNews)
    return news.length > 0 ? ['', header, ...news] : []
  })
  const text = [...heading, ...cleaned].join('\n')
  return `${text.replace(/\n{3,}/g, '\n\n').trimEnd()}\n`
}

const MIN_CAPTURES = 6

/**
 * Removes the lines that are in more than a third of all captures, such as the frame of the slides or the labels of a
 * window.
 */
export function dropFrequentLines(document: string): string {
  const { heading, captures } = takeApart(document)
  if (captures.length < MIN_CAPTURES) return document

  const seen = new Map<string, number>()
  for (const [, ...lines] of captures)
    for (const key of new Set(lines.map(lineKey))) seen.set(key, (seen.get(key) ?? 0) + 1)
  const isRare = (line: string) => !lineKey(line) || seen.get(lineKey(line))! <= captures.length / 3

  const cleaned = captures
    .map(([header, ...lines]) => [header, ...lines.filter(isRare)])
    .filter(([, ...lines]) => lines.some((line) => line?.trim()))
  return [...heading, ...cleaned.flat()].join('\n')
}
