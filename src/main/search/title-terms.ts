import { hasChinese } from '../../shared/words/language-of-text.ts'
import { asSearched } from '../../shared/words/searchable.ts'

/** English words that say nothing about the wanted page. */
const FILLER = new Set(
  `a an the of about on in at for to from with and or is are was were be been am do does did who whom whose what which
  when where why how who's what's whats whos tell me my our we us i you your any anything there please know`.split(
    /\s+/,
  ),
)

/** The same in Chinese. A phrase comes before another one that is its beginning. */
const CHINESE_FILLER =
  /是谁|是什么|是啥|什么时候|什么|怎么样|怎么|如何|哪些|哪个|有没有|请问|告诉我|一下|关于/g
/** Titles don't need these either, but they are also parts of words, as in 目的. */
const CHINESE_PARTICLE = /[吗呢吧啊的了]/g

/** Returns the words that the title of the wanted page must have. For "who is Ann?", this is "ann". */
export function titleTerms(query: string): string[] {
  const pieces = asSearched(query).split(/\s+/).filter(Boolean)
  const terms = pieces
    .map(bare)
    .map((piece) =>
      hasChinese(piece) ? bare(piece.replace(CHINESE_FILLER, '').replace(CHINESE_PARTICLE, '')) : piece,
    )
    .filter((piece) => piece && !FILLER.has(piece))
  return terms.length > 0 ? terms : pieces
}

/**
 * Returns a function that says how well a title fits a question: 0 unless it has all its words, 1 if some are only parts of others,
 * as in "Invoice 12" for "invoice 1", 2 if they are whole, 3 if the title has no other words, and 4 if it is the question itself.
 */
export function titleFit(question: string): (title: string) => number {
  const sought = titleTerms(question)
  const whole = asSearched(question).trim()
  return (written) => {
    const title = asSearched(written)
    if (!sought.every((term) => title.includes(term))) return 0
    if (title.trim() === whole) return 4
    const words = titleTerms(title)
    if (words.join(' ') === sought.join(' ')) return 3
    return sought.every((term) => words.includes(term) || hasChinese(term)) ? 2 : 1
  }
}

/**
 * Returns a question without the words that nearly every page contains, such as "where" and "the". A question of nothing else
 * stays whole, and so do words in capitals, since "US" and "WHO" are names.
 */
export function withoutFiller(question: string): string {
  return tellingWords(question) || question
}

/** Returns the words of a question that say which page is wanted. Empty for "what did I do". */
export function tellingWords(question: string): string {
  const isTelling = (piece: string) => {
    const word = bare(piece)
    return word !== '' && (!FILLER.has(asSearched(word)) || /^[A-Z]{2,}$/.test(word))
  }
  return question.replace(CHINESE_FILLER, ' ').split(/\s+/).filter(isTelling).join(' ')
}

/** Removes everything before the first and after the last letter or digit. */
function bare(piece: string): string {
  return /[\p{L}\p{N}](?:.*[\p{L}\p{M}\p{N}])?/su.exec(piece)?.[0] ?? ''
}
