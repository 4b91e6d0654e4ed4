// Numbers as people write them, in digits or in words.

export const NUMBER_WORDS = 'one two three four five six seven eight nine ten eleven twelve'.split(' ')
export const CHINESE_DIGITS = '零一二三四五六七八九'
export const ENGLISH_NUMBER = `\\d{1,3}|an?|${NUMBER_WORDS.join('|')}`
const ONES = '一二两三四五六七八九'
/** 三四天 are three or four days, and no number. */
export const SPELT_OUT = `(?<![${ONES}十])(?:[${ONES}]?十[${ONES}]?|[${ONES}])(?![${ONES}十])`
export const CHINESE_NUMBER = `\\d{1,3}|${SPELT_OUT}`

export const VAGUE_NUMBER = 'few|several|couple of'

/** The value of "12", "two", "an" or 二十五. "A few" are three. */
export function numberOf(number: string): number {
  if (/^\d/.test(number)) return Number(number)
  if (`${VAGUE_NUMBER}|几`.split('|').includes(number.toLowerCase())) return /^c/i.test(number) ? 2 : 3
  if (/^an?$/i.test(number)) return 1
  const word = NUMBER_WORDS.indexOf(number.toLowerCase())
  if (word >= 0) return word + 1
  const sign = number.replace('两', '二').replace(/^零(?=.)/, '')
  const [tens, ones] = sign.includes('十') ? sign.split('十') : ['零', sign]
  const digit = (one = '') => Math.max(0, CHINESE_DIGITS.indexOf(one || '零'))
  return (tens ? digit(tens) : 1) * 10 + digit(ones)
}
