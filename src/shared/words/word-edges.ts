// Where words begin and end in texts that are written without blanks between them.

/** Scripts whose words stand without blanks between them, besides Chinese, which has its own ways here. */
const WITHOUT_BLANKS =
  /[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

export const isWithoutBlanks = (text: string) => WITHOUT_BLANKS.test(text)

// Made when they are first needed: their dictionaries take longer to load than all other code of a start.
let anyWords: Intl.Segmenter | undefined
let chineseWords: Intl.Segmenter | undefined

/** The words of a text without blanks: itself where it is one. */
export function wordsWithin(run: string): string[] {
  if (!isWithoutBlanks(run)) return [run]
  anyWords ??= new Intl.Segmenter(undefined, { granularity: 'word' })
  return [...anyWords.segment(run)].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment)
}

const SHORT_NAME = /^\p{Script=Han}{2}$/u
/** So many characters around a name tell which words stand there. */
const AROUND = 6

export function chineseSegments(text: string): Intl.SegmentData[] {
  chineseWords ??= new Intl.Segmenter('zh', { granularity: 'word' })
  return [...chineseWords.segment(text)]
}

/** The first character of what is said of somebody: together with the end of the name it may look like a word. */
const GOES_ON = /^[和与與跟及或说說在的是也都把被对對给給向让讓去来來要会會有没沒不已将將就还還想问問做负負]/

/**
 * Whether a Chinese name of two characters only seems to stand here: 小李明天提交 speaks of 小李 and tomorrow (明天), not of
 * 李明. Longer names hardly ever come about by chance.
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
