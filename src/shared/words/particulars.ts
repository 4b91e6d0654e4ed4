// What tells two matters apart that are told in nearly the same words: whom they are about, and which number, month or day.

import {
  CHINESE_WEEKDAY,
  chineseWeekday,
  MONTH_NAME,
  monthNumber,
  WEEKDAY_NAMES,
} from '../dates/calendar-words.ts'
import { dueDate } from '../dates/due-dates.ts'
import { chineseSegments } from './word-edges.ts'

const KINDS = ['names', 'numbers', 'months', 'days'] as const
type Particulars = Record<(typeof KINDS)[number], Set<string>>

function particularsIn(text: string): Particulars {
  return {
    names: new Set([...latinNames(text), ...chineseNames(text)]),
    numbers: new Set(
      text
        .replace(MONTH_OR_COUNT, ' ')
        .replace(THOUSANDS, '')
        .match(/\d+(?:[.,:]\d+)*/g),
    ),
    months: new Set(monthsIn(text)),
    days: new Set(daysIn(text)),
  }
}

/**
 * Whether each of two texts names somebody, a number, a month or a day that the other doesn't: then they are about two
 * matters, however alike. One that merely says less may well mean the same.
 */
export function tellsApart(one: string): (other: string) => boolean {
  const own = particularsIn(one)
  return (other) => {
    const theirs = particularsIn(other)
    return KINDS.some((kind) => lacksSome(own[kind], theirs[kind]) && lacksSome(theirs[kind], own[kind]))
  }
}

/** The names, numbers, months and days of a text that another one leaves out. */
export function particularsLeftOut(text: string, other: string): string[] {
  const [own, theirs] = [particularsIn(text), particularsIn(other)]
  return KINDS.flatMap((kind) => [...own[kind]].filter((item) => !isAmong(item, theirs[kind])))
}

function lacksSome(items: Set<string>, others: Set<string>): boolean {
  return [...items].some((item) => !isAmong(item, others))
}

/** 王 alone and 王总 may be 王伟; 王芳 is not. Where a name ends can't always be told. */
function isAmong(item: string, others: Set<string>): boolean {
  if (others.has(item)) return true
  const isChinese = /^\p{Script=Han}/u.test(item)
  return isChinese && [...others].some((other) => other.startsWith(item) || item.startsWith(other))
}

const TIME =
  /\b(?:at )?\d{1,2}(?::\d\d(?: ?[ap]m)?| ?[ap]m)\b|\bat \d{1,2}\b|\d{1,2}[点點](?:半|\d{1,2}分?)?/gi
const MOST_DATES = 5

/** The text without when it is to be: what was put off is still the same matter. "Monday's stand-up" is one of its own. */
export function withoutDates(text: string): string {
  let undated = text
  for (let count = 0; count < MOST_DATES; count++) {
    const hint = dueDate(undated)?.hint ?? ''
    const at = undated.indexOf(hint)
    if (!hint || at < 0 || /^(?:['’]s|的)/.test(undated.slice(at + hint.length))) break
    undated = undated.slice(0, at) + undated.slice(at + hint.length)
  }
  return undated.replace(TIME, '')
}

// "Send Lena the contract" and "Send Lena the invoice" share most of their words and are two matters, while "Email Lena the
// contract" is the first again: names and things tell matters apart, verbs and adjectives don't. A thing ends its phrase.
const PREPOSITION = 'about|and|as|at|by|for|from|in|into|of|on|or|over|to|with'
const LATIN_THING = String.raw`(?<=\s)(?:\p{Lu}[\p{L}\d]*|\p{Script=Latin}+(?=\s+(?:${PREPOSITION})\b|\s*(?:[^\p{L}\d\s'’-]|$)))`
/** Its last character, which stands before a word for sending, a title or the end. */
const CHINESE_THING = String.raw`(?![发给送寄传])\p{Script=Han}(?=[发给送寄传总]|\P{Script=Han}|$)`
const THING = new RegExp(`${LATIN_THING}|${CHINESE_THING}`, 'gu')
/** Here begins why it matters, which each source tells in its own way. */
const REASON = /[,;(，；（]|\s(?:after|because|before|so|until|when)\s/

/** What a matter is about, in small letters; with `people`, or things alone. */
export function thingsIn(matter: string, { people = true } = {}): string[] {
  const [told = ''] = matter.split(REASON)
  const named = people ? [] : chineseNames(told)
  const isPerson = (thing: string) =>
    /^[\p{Lu}总總]/u.test(thing) || named.some((name) => name.endsWith(thing))
  const things = withoutDates(told).match(THING) ?? []
  // The "slides" are the "slide deck".
  return things
    .filter((thing) => people || !isPerson(thing))
    .map((thing) => thing.toLowerCase().replace(/s$/, ''))
}

const CAPITALISED = /(?<![\p{L}\p{N}'’-])\p{Lu}[\p{L}\p{N}]*(?:['’-]\p{Lu}\p{L}+)*/gu
/** What follows a name that begins a sentence: "Mara reports", "Tom is", "Ann 负责". "Likes cats" begins with no name. */
const SAYS_OF_SOMEBODY =
  /^(?: ?\p{Script=Han}|(?:['’]s)? (?:is|was|has|had|will|can|and|\p{Ll}+[^s\P{Ll}]s|\p{Ll}+ed)(?!\p{L}))/u
const NO_NAMES = new Set(
  `i the a an my our your his her its their this that these those user users and but or if when after before then also
  ${WEEKDAY_NAMES.join(' ').toLowerCase()}`.split(/\s+/),
)

function latinNames(text: string): string[] {
  return [...text.matchAll(CAPITALISED)].flatMap(({ 0: word, index }) => {
    const begins = /(?:^|[.!?。！？:：\n])\W*$/u.test(text.slice(Math.max(0, index - 4), index))
    const rest = text.slice(index + word.length, index + word.length + 30)
    if (begins && (word.endsWith('s') || !SAYS_OF_SOMEBODY.test(rest))) return []
    const name = word.toLowerCase()
    return NO_NAMES.has(name) || IS_MONTH.test(name) ? [] : [name]
  })
}

const IS_MONTH = new RegExp(`^${MONTH_NAME}$`, 'i')

/** Common ones, without those that mostly are a word of their own, such as 高, 白 and 方. */
const FAMILIES = new Set(
  '王李张張刘劉陈陳杨楊赵趙黄黃吴吳徐孙孫朱胡郭林罗羅郑鄭梁谢謝宋唐邓鄧韩韓冯馮曹彭曾萧蕭肖董潘袁蔡蒋蔣余杜叶葉程苏蘇魏吕呂丁沈姚卢盧傅钟鍾姜崔谭譚廖范汪陆陸贾賈韦韋夏邱侯邹鄒熊孟秦阎閻薛尹雷黎陶贺賀顾顧毛郝龚龔邵严嚴武戴周何',
)
/** After the family name they stand in the place of a given name, or begin what is said. */
const NO_GIVEN_NAME =
  /^[总總老工姐哥叔姨董导導教先女小同的了和与跟及或说說在是也都把被对給给向让去来要会有没不就还想问做发送寄传和]/

/** No dictionary has them whole, so that each of their characters stands by itself among the words. */
function chineseNames(text: string): string[] {
  if (!/\p{Script=Han}/u.test(text)) return []
  const segments = chineseSegments(text).map(({ segment }) => segment)
  return segments.flatMap((family, at) => {
    if (!FAMILIES.has(family)) return []
    const isCalledSo = /^[小老]$/.test(segments[at - 1] ?? '')
    return [family + (isCalledSo ? '' : givenName(segments.slice(at + 1, at + 3)))]
  })
}

/** One or two characters. Some pairs are in the dictionary: 建国, and by chance the 明和 of 李明和王芳. */
function givenName([first = '', second = '']: string[]): string {
  const characters = [...first, ...(first.length === 1 && second.length === 1 ? second : '')]
  const end = characters.findIndex(
    (character) => !/\p{Script=Han}/u.test(character) || NO_GIVEN_NAME.test(character),
  )
  return first.length > 2 ? '' : characters.slice(0, end < 0 ? 2 : end).join('')
}

const CHINESE_NUMBERS = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十', '十一', '十二']
const CHINESE_MONTH = /(?<![\d一二三四五六七八九十个個])(1[0-2]|[1-9]|十[一二]?|[一二三四五六七八九])月/g
/** "1,000" is 1000. */
const THOUSANDS = /(?<=\d)[.,](?=\d{3}(?!\d))/g
const MONTH_OR_COUNT = /(?<!\d)\d+(?=月|个|個)/g
const ENGLISH_MONTH = new RegExp(`(?<!\\p{L})(${MONTH_NAME})(?!\\p{L})`, 'giu')

function monthsIn(text: string): string[] {
  const english = [...text.matchAll(ENGLISH_MONTH)].filter(([name]) => /^\p{Lu}/u.test(name))
  const chinese = [...text.matchAll(CHINESE_MONTH)].map(([, month]) => month!)
  return [
    ...english.map(([name]) => monthNumber(name)),
    ...chinese.map((month) => Number(month) || CHINESE_NUMBERS.indexOf(month) + 1),
  ].map(String)
}

const ENGLISH_DAY = new RegExp(`(?<!\\p{L})(${WEEKDAY_NAMES.join('|')})(?!\\p{L})`, 'giu')

function daysIn(text: string): string[] {
  const english = [...text.matchAll(ENGLISH_DAY)].map(([day]) =>
    WEEKDAY_NAMES.findIndex((name) => name.toLowerCase() === day.toLowerCase()),
  )
  const chinese = [...text.matchAll(new RegExp(CHINESE_WEEKDAY, 'g'))].map(([, day]) => chineseWeekday(day!))
  return [...english, ...chinese].map(String)
}
