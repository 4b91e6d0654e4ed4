// Recognises when the user asks for answers in a certain language, in English or Chinese words.

import { englishName } from '../../../shared/languages.ts'
import { inOneLine } from '../../../shared/text.ts'
import { HAN } from '../../../shared/words/east-asian.ts'

/** The Chinese names of the languages, as parts of regular expressions. */
const CHINESE_NAMES = {
  zh: '[简簡繁][体體](?:中文|字)|中文|[汉漢][语語]|普通[话話]|[国國][语語]|[华華][语語]',
  yue: '[粤粵][语語]|[广廣][东東][话話]',
  en: '英文|英[语語]',
  ja: '日文|日[语語]',
  ko: '[韩韓]文|[韩韓][语語]',
  es: '西班牙[语語]',
  fr: '法[语語]',
  de: '德[语語]',
  it: '意大利[语語]',
  pt: '葡萄牙[语語]',
  ru: '俄[语語]',
  ar: '阿拉伯[语語]',
  vi: '越南[语語]',
  th: '泰[语語]',
  id: '印尼[语語]',
  ms: '[马馬][来來][语語]',
  tl: '菲律[宾賓][语語]',
  hi: '印地[语語]',
  nl: '荷[兰蘭][语語]',
}

export type KnownLang = keyof typeof CHINESE_NAMES

const KNOWN = Object.keys(CHINESE_NAMES) as KnownLang[]
const OTHER_NAMES: Partial<Record<KnownLang, string>> = {
  zh: '(?:Simplified|Traditional) Chinese|Mandarin',
  tl: 'Tagalog',
}

const englishNames = (lang: KnownLang) => [englishName(lang), OTHER_NAMES[lang]].filter(Boolean).join('|')

const ENGLISH_NAME = `\\b(?:${KNOWN.map(englishNames).join('|')})\\b`
const CHINESE_NAME = `(?:${Object.values(CHINESE_NAMES).join('|')})`
/** Who speaks both languages also writes "reply in 中文" and 用 English 回答. */
const EITHER_NAME = `(?:${ENGLISH_NAME}|${CHINESE_NAME})`

/** Words which show that another text should be in that language, such as a mail, and not the reply. */
const CONTENT_TASK =
  /translat|\bdraft|\bwrite\b(?!\s+back\b)|\b(?:emails?|letter|post|caption|subject line)\b|\btweet|message (?:to|for)\b|翻[译譯]|[译譯]成|[写寫]|[邮郵]件|文案|信件|帖子|推文|稿/i

/** The words between the verb and the language: "reply to me in German", but not "talk to the German team". */
const LINKING =
  '(?:\\s(?:to|me|us|my|questions|with|in|into|using|back|on|it|this|everything|all|always|only|just|please|from now)){0,6}\\s'

const ENGLISH_OPENING =
  "(?:(?:please|just|ok(?:ay)?|hey|hi|ombrel|and|but|now|then|so|actually|sorry|always|only|from now on|(?:can|could|will|would|should|must) (?:you|we)|you (?:can|should|must)|let['’]?s|I(?:['’]d| would)? (?:like|prefer|want) you to)\\s){0,5}"
const ENGLISH_END =
  '(?:\\s(?:please|now|again|instead|only|always|today|thanks|from now on|for now|(?:to|with) (?:me|us)|(?:for the rest|when|even|and|but|if)\\b.*))*'
const CHINESE_OPENING =
  '(?:[请請你您那就都要能会會先]|(?:以|之|今)[后後]|[从從](?:现在|現在|今天)(?:起|[开開]始)|接下[来來]|[还還]是|麻[烦煩]|(?:可不)?可以|能不能|直接|一律|[现現]在|[继繼][续續]|[给給跟和]我|[我咱][们們](?=.*吧$)|ombrel|\\s){0,6}'
const TELLS =
  '(?:[来來跟和给給]我?){0,2}(?:回?[答复覆復]{1,2}|回我|[说說讲講][话話]?|聊天?|交流|[沟溝]通|[对對][话話])'
const CHINESE_END =
  '(?:我的?|所有的?|[问問][题題]|消息|一下|就[好行]|即可|[吧吗嗎了呢啊啦哦]|[好行]|可以|[谢謝]{2}|\\s){0,6}'

/**
 * Each pattern has to match a whole part of a sentence. Otherwise sentences that only mention a language would match too,
 * such as "yesterday's meeting was in English" or "客户用英文回答的".
 */
const REQUESTS = [
  `${ENGLISH_OPENING}(?:reply|respond|answer|talk|chat|communicate|converse|write back|continue|switch|stick|keep|speak|use)${LINKING}(?<name>${EITHER_NAME})${ENGLISH_END}`,
  `(?:in\\s)?(?<name>${ENGLISH_NAME})\\splease`,
  `${CHINESE_OPENING}(?:${TELLS}[都就]?)?(?:改?用|[说說讲講]|[换換][成回]|[切换換]到)\\s?(?<name>${EITHER_NAME})(?:\\s?${TELLS})?${CHINESE_END}`,
  `${CHINESE_OPENING}(?<name>${CHINESE_NAME})${TELLS}${CHINESE_END}`,
].map((pattern) => new RegExp(`^${pattern}$`, 'i'))
const ONLY_A_LANGUAGE = new RegExp(`^(?:in\\s)?(?<name>${ENGLISH_NAME})$`, 'i')
const LANGUAGE_AS_ANSWER = new RegExp(
  `^(?:(?:in|into|to)\\s)?${ENGLISH_NAME}(?:\\splease)?$|^[用成]?${CHINESE_NAME}[吧的]?$`,
  'i',
)

const LONGEST_PART = 100

/** The language that a message asks to be answered in from now on. */
export function requestedReplyLang(message: string): KnownLang | null {
  if (CONTENT_TASK.test(message)) return null
  const parts = partsOf(message)
  const requests = parts.length === 1 ? [...REQUESTS, ONLY_A_LANGUAGE] : REQUESTS
  return languageIn(parts, requests)
}

function partsOf(message: string): string[] {
  return inOneLine(message)
    .replace(/, (?=please\b)/gi, ' ')
    .split(/[.,!?;:。，！？；：、…]+/)
    .map((part) => part.trim())
    .filter((part) => part && part.length <= LONGEST_PART)
}

function languageIn(parts: string[], requests: RegExp[]): KnownLang | null {
  for (const part of parts) {
    for (const request of requests) {
      const name = request.exec(part)?.groups?.name
      if (name) return languageCalled(name)
    }
  }
  return null
}

/** Whether a message is nothing but a language. It may answer the question in which language a text is to be. */
export function isOnlyALanguage(message: string): boolean {
  const parts = partsOf(message)
  return parts.length === 1 && LANGUAGE_AS_ANSWER.test(parts[0]!)
}

const TELLING = '(?:summari[sz]e|sum|explain|describe|list|tell me|give me|show me)'
/** Requests for one answer in a language, such as "Sum it up in English" or "用英文总结一下". */
const TASKS = [
  `^${ENGLISH_OPENING}${TELLING}\\s(?:.*\\s)?(?<!\\b(?:is|was|were|are|held|written|recorded)\\s)in\\s(?<name>${EITHER_NAME})${ENGLISH_END}$`,
  `^${ENGLISH_OPENING}${TELLING}\\s.*\\sand\\s(?:reply|respond|answer)${LINKING}(?<name>${ENGLISH_NAME})${ENGLISH_END}$`,
  `用\\s?(?<name>${EITHER_NAME})\\s?(?:[来來再帮幫给給我]|[简簡][单單短])*(?:[总總][结結]|概括|[归歸][纳納]|解[释釋]|介[绍紹]|[说說][明]|列|告[诉訴]我)(?![过過了]?的)`,
].map((pattern) => new RegExp(pattern, 'i'))

/** The language in which the user wants the answer to this message alone. */
export function languageForNow(message: string): KnownLang | null {
  return CONTENT_TASK.test(message) ? null : languageIn(partsOf(message), TASKS)
}

function languageCalled(name: string): KnownLang | null {
  const isCalledSo = (lang: KnownLang) =>
    new RegExp(`^(?:${englishNames(lang)}|${CHINESE_NAMES[lang]})$`, 'i').test(name)
  return KNOWN.find(isCalledSo) ?? null
}

const NAMES_A_LANGUAGE = new RegExp(
  `${ENGLISH_NAME}|${CHINESE_NAME}|\\btranslat|翻[译譯]|[译譯][成为為]|用[${HAN}]{1,5}[语語文]`,
  'i',
)

/**
 * Whether a message may want a text in a certain language, such as a translation or "a Chinese email". The reply may then be in that
 * language.
 */
export function asksForLanguage(message: string): boolean {
  if (!NAMES_A_LANGUAGE.test(message)) return false
  return isOnlyALanguage(message) || (requestedReplyLang(message) ?? languageForNow(message)) === null
}
