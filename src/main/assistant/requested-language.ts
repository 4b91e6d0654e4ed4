// The languages that a user may ask to be answered in, and how they ask.

/** What they are called, as parts of patterns. The first English name is the one for the model. */
const LANGUAGES = {
  zh: { english: 'Chinese|Mandarin', chinese: '中文|[汉漢][语語]|普通[话話]|[国國][语語]|[华華][语語]' },
  yue: { english: 'Cantonese', chinese: '[粤粵][语語]|[广廣][东東][话話]' },
  en: { english: 'English', chinese: '英文|英[语語]' },
  ja: { english: 'Japanese', chinese: '日文|日[语語]' },
  ko: { english: 'Korean', chinese: '[韩韓]文|[韩韓][语語]' },
  es: { english: 'Spanish', chinese: '西班牙[语語]' },
  fr: { english: 'French', chinese: '法[语語]' },
  de: { english: 'German', chinese: '德[语語]' },
  it: { english: 'Italian', chinese: '意大利[语語]' },
  pt: { english: 'Portuguese', chinese: '葡萄牙[语語]' },
  ru: { english: 'Russian', chinese: '俄[语語]' },
  ar: { english: 'Arabic', chinese: '阿拉伯[语語]' },
  vi: { english: 'Vietnamese', chinese: '越南[语語]' },
  th: { english: 'Thai', chinese: '泰[语語]' },
  id: { english: 'Indonesian', chinese: '印尼[语語]' },
  ms: { english: 'Malay', chinese: '[马馬][来來][语語]' },
  tl: { english: 'Filipino|Tagalog', chinese: '菲律[宾賓][语語]' },
  hi: { english: 'Hindi', chinese: '印地[语語]' },
  nl: { english: 'Dutch', chinese: '荷[兰蘭][语語]' },
}

export type KnownLang = keyof typeof LANGUAGES

export function languageName(lang: KnownLang): string {
  if (lang === 'yue') return 'Cantonese (written Cantonese, Traditional Chinese characters)'
  return LANGUAGES[lang].english.split('|')[0]!
}

const ENGLISH_NAME = `\\b(?:${allCalled('english')})\\b`
const CHINESE_NAME = `(?:${allCalled('chinese')})`

function allCalled(spelling: 'english' | 'chinese'): string {
  return Object.values(LANGUAGES)
    .map((names) => names[spelling])
    .join('|')
}

/** It is another text that is to be in that language, not the reply. */
const CONTENT_TASK =
  /translat|\bdraft|\bwrite\b(?!\s+back\b)|\b(?:emails?|letter|post|caption|subject line)\b|\btweet|message (?:to|for)\b|翻[译譯]|[译譯]成|[写寫]|[邮郵]件|文案|信件|帖子|推文|稿/i

/** Between the request and its language: "reply to me in German", but not "talk to the German team". */
const LINKING =
  '(?:,?\\s{1,3}(?:to|me|us|my|questions|with|in|into|using|back|on|it|this|everything|all|always|only|just|please|from now)){0,6},?\\s{1,3}'
/** After the language. With another word it only says of what kind something is: "use English names", "用英文怎么说". */
const ENGLISH_END =
  "(?=\\s{0,3}(?:$|[^\\w\\s'’-]|(?:from now|for now|for the rest|please|now|again|instead|only|always|today|when|even|and|but|if)\\b))"
const CHINESE_END = '(?!.{0,4}[他她客]|怎|如何|[是叫的版名课課书書歌]|合同|文件|[资資]料)'

/** How much white space may stand in them is limited, so that a long run of it is not read anew from each of its places. */
const REQUESTS = [
  `(?<!\\b(?:I|he|she|they)\\s{1,3})\\b(?:reply|respond|answer|talk|chat|communicate|converse|write back|continue|switch|stick|keep|from now on)${LINKING}(?<name>${ENGLISH_NAME})${ENGLISH_END}`,
  // Others speak languages too.
  `(?<=^|[^\\w\\s]\\s{0,3}|\\b(?:you|please|just|and|now|let['’]?s)\\s{1,3})(?:speak|use)${LINKING}(?<name>${ENGLISH_NAME})${ENGLISH_END}`,
  `(?<name>${ENGLISH_NAME})\\s{0,3},?\\s{1,3}please\\b`,
  `^(?:in\\s{1,3})?(?<name>${ENGLISH_NAME})\\s{0,3}[.!]?$`,
  `(?:改用|[请請]?用|(?<![他她谁誰人们們])[说說讲講]|[换換][成回]|[切换換]到)\\s{0,3}(?<name>${CHINESE_NAME})${CHINESE_END}`,
  `(?:^|[，,。\\s请請就都]|麻[烦煩]|[以之][后後]|[还還]是)\\s{0,3}(?<name>${CHINESE_NAME})\\s{0,3}(?:回[答复覆我]|[说說讲講聊]|交流|[沟溝]通)`,
].map((pattern) => new RegExp(pattern, 'gi'))

const NEGATION = /(?:不[要用必]|[别別勿]|don['’]?t|do not|stop|no more|not)\s*$/i
const NEGATION_REACH = 10

/** The language that a message asks to be answered in. */
export function requestedReplyLang(message: string): KnownLang | null {
  const text = message.trim()
  if (CONTENT_TASK.test(text)) return null
  for (const request of REQUESTS) {
    for (const { index, groups } of text.matchAll(request)) {
      const before = text.slice(Math.max(0, index - NEGATION_REACH), index)
      if (!NEGATION.test(before)) return languageCalled(groups!.name!)
    }
  }
  return null
}

function languageCalled(name: string): KnownLang | null {
  const isCalledSo = (lang: KnownLang) =>
    new RegExp(`^(?:${LANGUAGES[lang].english}|${LANGUAGES[lang].chinese})$`, 'i').test(name)
  return (Object.keys(LANGUAGES) as KnownLang[]).find(isCalledSo) ?? null
}

const TEXT_IN_A_LANGUAGE = new RegExp(
  `\\b(?:in|into|to)\\s{1,3}${ENGLISH_NAME}|\\btranslat|翻[译譯]|[译譯][成为為]|用${CHINESE_NAME}`,
  'i',
)

/** Whether a message asks for some text in a certain language: the reply may then rightly be in another than the chat. */
export function asksForLanguage(message: string): boolean {
  return TEXT_IN_A_LANGUAGE.test(message) && requestedReplyLang(message) === null
}
