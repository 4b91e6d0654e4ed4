// Recognises when the user asks for answers in a certain language, in plain English or Chinese words. What is said in other words, or in
// other languages, is left to the model (`mayWantAnotherLanguage`).

import { englishName } from '../../../shared/languages.ts'
import { inOneLine } from '../../../shared/text.ts'
import { HAN } from '../../../shared/words/east-asian.ts'
import { asSearched } from '../../../shared/words/searchable.ts'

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
const NAME = new RegExp(`${ENGLISH_NAME}|${CHINESE_NAME}`, 'gi')

/** Words which show that another text should be in that language, such as a mail, and not the reply. */
const CONTENT_TASK =
  /translat|\bdraft|\bwrite\b(?!\s+(?:back|to (?:me|us))\b)|\b(?:emails?|letter|post|caption|subject line)\b|\btweet|message (?:to|for)\b|翻[译譯]|[译譯]成|[写寫]|[邮郵]件|文案|信件|帖子|推文|稿/i

/**
 * What plain requests consist of besides the language, in any order. A sentence that has anything else may only mention a language, such
 * as "yesterday's meeting was in English" or "客户用英文回答的".
 */
const ASKING = new RegExp(
  [
    "\\b(?:I(?:['’]d| would)? (?:rather|prefer|(?:like|love|want|need) (?:you|to|your))|(?:can|could|shall|should) we|let(?:['’]?s| us)|from now|for now|going forward)\\b",
    '\\b(?:repl(?:y|ies)|respond|answers?|talk|chat|communicate|converse|write|speak(?:ing)?|continue|switch|stick|keep|us(?:e|ing)|back)\\b',
    '\\b(?:you|your|can|could|will|would|should|must|mind|me|us|my questions|it|this|everything|to|in|on|with)\\b',
    '\\b(?:please|pl[sz]|thanks|hey|hi|ok(?:ay)?|sorry|actually|ombrel|just|only|always|all|again|instead|now|then|so|but)\\b',
    '[我咱][们們]|我(?:要你|想|希望|(?:比[较較]|更)?(?:[习習][惯慣]|喜[欢歡]))|[给給跟和]我|(?:回|[答复覆復])+我?|我的[问問][题題]|[问問][题題]|消息',
    '[从從]?(?:今天|[现現]在)(?:起|[开開]始)?|(?:以|之|今)[后後]|接下[来來]|[还還]是|麻[烦煩]|可不?可?以|能不能|直接|一[律直]|[继繼][续續]',
    '[切转轉]?[换換][成到回]?|切到|交流|[沟溝]通|[对對][话話]|所有的?|全部|一下|就[好行]|[好行][吗嗎的]|即可|[谢謝]{2}',
    '[用说說讲講聊请請你您那就都要能会會先再只来來改话話天吧吗嗎啊啦哦]',
  ].join('|'),
  'gi',
)
const ONLY_A_LANGUAGE = new RegExp(`^(?:in\\s)?${ENGLISH_NAME}$`, 'i')
const LANGUAGE_AS_ANSWER = new RegExp(
  `^(?:(?:in|into|to)\\s)?${ENGLISH_NAME}(?:\\splease)?$|^[用成]?${CHINESE_NAME}[吧的]?$`,
  'i',
)

/** The language that a message asks to be answered in from now on. */
export function requestedReplyLang(message: string): KnownLang | null {
  if (CONTENT_TASK.test(message)) return null
  const parts = partsOf(message)
  const whole = parts.join(' ')
  if (parts.length === 1 && ONLY_A_LANGUAGE.test(whole)) return languageIn(whole)
  return [whole, ...parts].filter(isRequest).map(languageIn)[0] ?? null
}

function partsOf(message: string): string[] {
  return inOneLine(message)
    .split(/[.,!?;:。，！？；：、…]+/)
    .map((part) => part.trim().replace(/\s(?:and|but|even|when|if|because)\s.*/i, ''))
    .filter(Boolean)
}

/** Whether a part of a message names one language and does nothing but ask for it. */
function isRequest(part: string): boolean {
  if (part.match(NAME)?.length !== 1) return false
  const around = part.replace(NAME, ' ').trim()
  return !/^(?:in)?$/i.test(around) && !/\p{L}/u.test(around.replace(ASKING, ' '))
}

function languageIn(request: string): KnownLang | null {
  const name = request.match(NAME)?.[0] ?? ''
  const isCalledSo = (lang: KnownLang) =>
    new RegExp(`^(?:${englishNames(lang)}|${CHINESE_NAMES[lang]})$`, 'i').test(name)
  return KNOWN.find(isCalledSo) ?? null
}

/** Whether a message is nothing but a language. It may answer the question in which language a text is to be. */
export function isOnlyALanguage(message: string): boolean {
  const parts = partsOf(message)
  return parts.length === 1 && LANGUAGE_AS_ANSWER.test(parts[0]!)
}

/** What these languages call each other, as people write it who speak neither English nor Chinese: "auf Englisch", "英語で". */
const OWN_NAMES = KNOWN.flatMap((speaker) => {
  const names = new Intl.DisplayNames([speaker], { type: 'language' })
  return KNOWN.map((lang) => asSearched(names.of(lang)!))
})
const NAMES_A_LANGUAGE = new RegExp(
  `${CHINESE_NAME}|(?<![a-z])(?:${[...new Set(OWN_NAMES)].join('|')}|mandarin|tagalog|translat)|翻[译譯]|[译譯][成为為]|用[${HAN}]{1,5}[语語文]`,
  'i',
)

/**
 * Whether the user may want the reply, or a text in it, in another language than they last asked for: a translation, "a Chinese email",
 * or answers in it from now on, in words that only the model understands.
 */
export function mayWantAnotherLanguage(messages: readonly string[]): boolean {
  const lastRequest = messages.findLastIndex(
    (message) => !isOnlyALanguage(message) && requestedReplyLang(message) !== null,
  )
  return messages.slice(lastRequest + 1).some((message) => NAMES_A_LANGUAGE.test(asSearched(message)))
}
