// Finds out where words begin and end, even in scripts without spaces between words.

/** Scripts without spaces between words, except Chinese, which the functions below treat separately. */
const WITHOUT_SPACES =
  /[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

export const isWithoutSpaces = (text: string) => WITHOUT_SPACES.test(text)

// Both are made when they are first needed, since their dictionaries take longer to load than all other code at the start.
let anyWords: Intl.Segmenter | undefined
let chineseWords: Intl.Segmenter | undefined

/** The words of a text that contains no spaces; only the text itself if its script has spaces between words. */
export function wordsWithin(run: string): string[] {
  if (!isWithoutSpaces(run)) return [run]
  anyWords ??= new Intl.Segmenter(undefined, { granularity: 'word' })
  return [...anyWords.segment(run)].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment)
}

const SHORT_NAME = /^\p{Script=Han}{2}$/u
/** How many characters before and after a name are needed to find out which words are there. */
const AROUND = 6

export function chineseSegments(text: string): Intl.SegmentData[] {
  chineseWords ??= new Intl.Segmenter('zh', { granularity: 'word' })
  return [...chineseWords.segment(text)]
}

/** Characters that often follow a name. Together with the end of the name, the segmenter may take them for a word. */
const GOES_ON = /^[和与與跟及或说說在的是也都把被对對给給向让讓去来來要会會有没沒不已将將就还還想问問做负負]/

/**
 * Whether the characters of a short Chinese name belong to other words here: 小李明天提交 is about 小李 and tomorrow (明天), not
 * about 李明. This hardly ever happens to names of more than two characters.
 */
export function isPartOfWords(text: string, name: string, at: number): boolean {
  if (!SHORT_NAME.test(name)) return false
  const [start, end] = [Math.max(0, at - AROUND), at + name.length]
  return chineseSegments(text.slice(start, end + AROUND)).some(({ segment, index }) => {
    const [from, to] = [start + index, start + index + segment.length]
    const takesEnd = from > at && from < end && to > end && !GOES_ON.test(text.slice(end))
    const takesBeginning = from < at && to > at && to < end
    return takesEnd || takesBeginning
  })
}

/** Scripts in which the next word, or an ending, follows a name without a space. */
export const SCRIPTS_WITHOUT_GAPS =
  '\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}\\p{Script=Thai}\\p{Script=Lao}\\p{Script=Khmer}\\p{Script=Myanmar}'

/**
 * The characters that make a name part of a longer word when they stand next to it: letters with their marks, and digits, but
 * none of the scripts without gaps. To be used as a class in a regular expression with the flag "v".
 */
export const WORD_CHARACTER = `[[\\p{L}\\p{M}\\p{N}]--[${SCRIPTS_WITHOUT_GAPS}]]`

/**
 * A part of a regular expression that matches where a word can begin: not right after a `character` of another word. Arabic
 * writes "and", "to" and "with" as single letters directly before a name, so these are allowed.
 */
export function wordBegins(word: string, character: string): string {
  const isArabic = /^\p{Script=Arabic}{3}/u.test(word)
  return isArabic ? `(?<=(?<!${character})[وفبكل]{0,2})` : `(?<!${character})`
}
