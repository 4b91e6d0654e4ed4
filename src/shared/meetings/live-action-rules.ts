// Judges the words of lines and suggestions in a running meeting, for the core and for the live window.

import type { LiveActionSuggestion } from '../contract/live-actions.ts'
import { readTimes, type TimePhrase } from '../dates/read-times.ts'
import { localDateStamp } from '../text.ts'
import { namesDayInOtherLanguage } from '../words/days-in-other-languages.ts'
import { CHINESE_CHARACTER } from '../words/east-asian.ts'
import { tellsApart, withoutDates } from '../words/particulars.ts'
import { allWords, likenessOf } from '../words/terms.ts'

const LEAST_CHARS = 6
const MOST_CHARS = 400
/**
 * People hardly ever commit themselves to something without one of these words, or a time that isn't over. The last two are for
 * days that `readTimes` doesn't know, such as "the tenth", which is how speech recognition writes dates.
 */
const TRIGGER =
  /安排|约|[拉开]个?会|提醒|记得|别忘|跟进|回头|发给|发一下|schedule|remind|set up|book|invite|follow.? ?up|by (?:the )?end of|(?:by|on|until|before) the [a-z-]+(?:st|nd|rd|th)\b/i

/** Whether a line of the transcript may contain a commitment, so that it is worth asking a model. Most lines don't. */
export function mayHoldAction(line: string): boolean {
  const { length } = line.trim()
  if (length < LEAST_CHARS || length > MOST_CHARS) return false
  return TRIGGER.test(line) || readTimes(line).some(isNotOver) || namesDayInOtherLanguage(line)
}

/** What is promised for today is the most urgent. "By 5pm" names no day, and means today too. */
function isNotOver({ to = localDateStamp() }: TimePhrase): boolean {
  return to >= localDateStamp()
}

type Matter = Pick<LiveActionSuggestion, 'title' | 'whenISO'>

const SIMILAR_ON_ONE_DAY = 0.4
const SIMILAR = 0.6

/** Whether two suggestions are for the same thing, since people often repeat what they have agreed on. */
export function isSameMatter(one: Matter, other: Matter): boolean {
  const isOnOneDay = one.whenISO !== null && dayIn(one) === dayIn(other)
  return bigramSimilarity(one.title, other.title) >= (isOnOneDay ? SIMILAR_ON_ONE_DAY : SIMILAR)
}

const dayIn = ({ whenISO }: Matter) => whenISO?.slice(0, 10)

/**
 * How similar two texts are, from 0 to 1, by their common words and pairs of Chinese characters. Texts that name different people or
 * numbers are never similar.
 */
export function bigramSimilarity(one: string, other: string): number {
  if (tellsApart(withoutDates(one))(withoutDates(other))) return 0
  return likenessOf(allWords(one), allWords(other))
}

const LEAST_CHINESE_CHARS = 9
const LEAST_WORDS = 4
const CHECKING =
  '(?:查看|检查|看一?下|确认一?下|跟进(?:一?下)?|回顾|同步(?:一?下)?|了解一?下|check(?: on)?|follow ?up(?: on)?|look into|review|sync(?: on)?|confirm)'
const SOMETHING =
  '\\s*(?:一?下|效果|结果|情况|进展|数据|this|that|it|the (?:results?|numbers|data|status|progress))'
/** Matches titles such as "Check the results on Monday": a week later, nobody knows which results. */
const ONLY_CHECKING = new RegExp(`^(?:later )?${CHECKING}(?:${SOMETHING})?$`, 'i')

/** Whether a title says too little to be understood days later on a sticky note. */
export function looksVague(title: string): boolean {
  const words = title.trim()
  const isShort = CHINESE_CHARACTER.test(words)
    ? words.length < LEAST_CHINESE_CHARS
    : words.split(/\s+/).length < LEAST_WORDS
  return isShort || ONLY_CHECKING.test(withoutDates(words).trim())
}
