// Long texts, quickly, with as many different words as a person meets in years: few of them often, most of them rarely.

import { often, word } from './page-texts.ts'

const WORDS = Array.from({ length: 60_000 }, (_, number) => word(number))
const CHINESE_WORDS = Array.from({ length: 30_000 }, (_, number) => chineseWord(number))
const SENTENCE_WORDS = 12

/** Frequent words have one character or two, as the language has them. */
function chineseWord(number: number): string {
  const length = number < 300 ? 1 : number < 20_000 ? 2 : 3
  const character = (at: number) => String.fromCharCode(0x4e00 + ((number * 31 + at * at * 977) % 3500))
  return Array.from({ length }, (_, at) => character(at)).join('')
}

export function makeProse(length: number, isChinese: boolean): string {
  const [words, gap, end] = isChinese ? [CHINESE_WORDS, '', '。'] : [WORDS, ' ', '. ']
  // The same is said in fewer characters.
  const wanted = isChinese ? length / 3 : length
  let prose = ''
  for (let count = 1; prose.length < wanted; count++) {
    prose += words[often(words.length)]! + (count % SENTENCE_WORDS ? gap : end)
  }
  return prose
}
