// Describes a document with its own sentences.

import { weight } from './kinds.ts'
import { readSpeech, type Sentence } from './speech.ts'
import { wordsOf } from './topics.ts'

const TITLE_WORDS = 9
const POINTS = 4
/** The line at the end of a text that says where the text comes from. */
const ORIGIN = /\n---\n.*$/
const MARKS = /^(?:[#>*\s-]+|(?:USER|AI): )/
/** The first line of a table or of a program isn't a title. Without one, the page is named after the file. */
const CELLS = /[^\s\d,;][,;][^\s,;]|\t/
const CODE = /^(?:import|package|using|const|def) |[;{]$/

export function describeDocument(document: string) {
  const text = document.replace(ORIGIN, '')
  const lines = text.split('\n').map((line) => line.replace(MARKS, '').trim())
  const first = lines.find((line) => /\p{L}{2}/u.test(line)) ?? ''
  const title = CELLS.test(first) || CODE.test(first) ? '' : first
  const prose = readSpeech(lines.filter((line) => line !== title).join('\n')).filter(isWhole)
  const heaviest = [...prose].sort((one, other) => weight(other) - weight(one)).slice(0, POINTS)
  return {
    title: title.split(' ').slice(0, TITLE_WORDS).join(' ').slice(0, 60),
    tags: frequentWords(text),
    summary: prose
      .slice(0, 2)
      .map(({ text }) => text)
      .join(' '),
    key_points: prose.filter((one) => heaviest.includes(one)).map(({ text }) => text),
  }
}

/** The main points of an article. */
export function describeClip(given: string) {
  const { key_points: points } = describeDocument(given.slice(given.indexOf('TEXT:\n') + 6))
  return { gist: points[0] ?? '', takeaways: points.slice(1), topic: 'work' }
}

const isWhole = ({ text }: Sentence) => text.length >= 20 && /[.!。！]$/.test(text)

function frequentWords(document: string): string[] {
  const uses = Map.groupBy(wordsOf(document), (word) => word)
  return [...uses.values()]
    .filter(({ length }) => length > 1)
    .sort((one, other) => other.length - one.length)
    .slice(0, 4)
    .map(([word]) => word!)
}
