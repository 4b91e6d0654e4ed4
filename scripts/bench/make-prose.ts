// Makes long texts quickly. They have as many different words as the texts of several years: a few frequent ones, and many rare
// ones.

import { mostlySmall, word } from './page-texts.ts'

const WORDS = Array.from({ length: 60_000 }, (_, number) => word(number))
const CHINESE_WORDS = Array.from({ length: 30_000 }, (_, number) => chineseWord(number))
const SENTENCE_WORDS = 12

/** Returns a made-up word. As in real Chinese, frequent words have one or two characters. */
function chineseWord(number: number): string {
  const length = number < 300 ? 1 : number < 20_000 ? 2 : 3
  const character = (at: number) => String.fromCharCode(0x4e00 + ((number * 31 + at * at * 977) % 3500))
  return Array.from({ length }, (_, at) => character(at)).join('')
}

export function makeProse(length: number, isChinese: boolean): string {
  const [words, gap, end] = isChinese ? [CHINESE_WORDS, '', '。'] : [WORDS, ' ', '. ']
  // Chinese needs fewer characters for the same content.
  const wanted = isChinese ? length / 3 : length
  let prose = ''
  for (let count = 1; prose.length < wanted; count++) {
    prose += words[mostlySmall(words.length)]! + (count % SENTENCE_WORDS ? gap : end)
  }
  return prose
}
