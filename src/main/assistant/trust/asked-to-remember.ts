// Decides whether the user has asked to remember something, or has said it themselves. When the model also sees other
// people's words, a single word such as "always" in a message proves nothing: the model may have the rest from somebody
// else. So every word of the memory must come from the user.

import { wordsOf } from '../../memory/kept-words.ts'
import { isQuestion, mayBeRequest, SENTENCE, typedPart } from './own-words.ts'
import { addressesIn } from './recipients.ts'

const POLITE =
  "(?:(?:ok(?:ay)?|and|also|so|but|hey|hi|thanks|yes|no|please|pls|kindly|just|ombrel|(?:can|could|will|would) you|you (?:should|must)|i(?:'d| would) like you to|i want you to),? +){0,4}"
const REMEMBER =
  "(?:remember|memori[sz]e|note(?: down)? that|make a note|(?:keep|bear) in mind|(?:don't|do not) forget)\\b"
const FROM_NOW_ON = '(?:from now on|going forward|in (?:the )?future|(?:every|each) time)\\b'
const ENGLISH = new RegExp(
  `^${POLITE}(?:${REMEMBER}|${FROM_NOW_ON}|(?:always|never|no longer)\\b)|, *${POLITE}${REMEMBER}|${FROM_NOW_ON}$`,
  'i',
)
const CHINESE =
  /(?:^|[,，、;；])\s*(?:请|請|麻烦|麻煩|帮我|幫我|你|要|那|好的?|嗯|能不能|可以|能){0,4}(?:[记記](?:住|得|下|着|一下)|(?:别|別|不要)忘|以[后後]|今[后後]|往[后後]|[从從](?:现在|現在|今)|每次|[总總]是|一直|永[远遠]|[别別]再|不要?再)/

/** Words which show that the user reports what somebody else wants, as in "The mail says: always …". */
const TELLS_OF_OTHERS =
  /\b(?:says?|said|writes?|wrote|asks?|asked|tells?|told|reads?)\b|[说說]|写[着道]|寫[著道]|提到|要求/i

function asks(sentence: string): boolean {
  const words = sentence.replace(/[.!?。！？\s]+$/, '')
  const request = ENGLISH.exec(words) ?? CHINESE.exec(words)
  const isOthers = request !== null && TELLS_OF_OTHERS.test(words.slice(0, request.index))
  return request !== null && !isOthers && mayBeRequest(sentence)
}

/** Words that a model adds to what the user has said, such as "The user wants …". */
const AROUND_IN_ENGLISH = `
  the a an of to in on at for is are be am was do does and or as with when that this it its so by user users s t d m i me my mine
  you your they them their he she his her wants want prefers prefer likes like would should must can could will please ok okay
  always never ever no not don doesn stop longer from now going forward future every each time any more all
  remember memorize note make keep bear mind forget ombrel assistant answer answers reply replies response responses`
const AROUND_IN_CHINESE =
  '用户用戶我你您的了是在和请請希望想要喜欢喜歡偏好以后後今往从從现現每次总總一直永远遠都再别別不要记記住得下着忘这這那个個件事点點些时時候会會能可帮幫麻烦煩好嗯吧啊助手回答复復'
const AROUND = new Set([...AROUND_IN_ENGLISH.trim().split(/\s+/), ...AROUND_IN_CHINESE])

/** Treats "answers" and "answer" as the same word. */
const stemOf = (word: string) => (word.length > 3 ? word.replace(/(?:ing|ed|es|s|e)$/, '') : word)
const tellingStems = (text: string) =>
  wordsOf(text.toLowerCase())
    .filter((word) => !AROUND.has(word))
    .map(stemOf)

/** "Don't forget" is no negation. */
const DO_NOT_FORGET = /(?:don't|do not) forget|(?:别|別|不要)忘/gi
const DENIES = /\b(?:no|not|never|none|without|stop|avoid|cannot)\b|n't\b|[不别別没沒勿无無]/i

/**
 * The name of a memory is not checked if it has at most this many words. It is too short to contain an instruction, and
 * it is in English even when the user writes Chinese.
 */
const SHORT_NAME = 3

interface Worded {
  name?: unknown
  description?: unknown
  body?: unknown
}

/** A longer message probably contains a pasted text. */
const TYPED_CHARS = 1000

/** Whether the user asks to remember exactly this, or to do exactly this from now on. */
export function askedToRemember(message: string, memory: Worded): boolean {
  return isSaid(message, memory, asks)
}

/** Whether the user has said exactly this without asking to remember it, such as "I like my mails short." */
export function toldByUser(message: string, memory: Worded): boolean {
  const tells = (sentence: string) => !isQuestion(sentence) && !TELLS_OF_OTHERS.test(sentence)
  return isSaid(message, memory, tells)
}

/**
 * Memories later say which address belongs to whom. A mail for Ben must not go to an address that the user has never
 * given.
 */
export function namesOtherAddress(memory: Worded, said: string): boolean {
  const given = addressesIn(said)
  return addressesIn(JSON.stringify(memory)).some((address) => !given.includes(address))
}

function isSaid(
  message: string,
  { name, description, body }: Worded,
  counts: (sentence: string) => boolean,
): boolean {
  if (message.length > TYPED_CHARS) return false
  const sentences = typedPart(message).match(SENTENCE) ?? []
  const nameWords = wordsOf(String(name ?? ''))
  // Invisible characters can contain a text that only a model reads.
  if (/\p{Default_Ignorable_Code_Point}{4,}/u.test(`${body}${description}`)) return false
  const texts = [body, description].map((text) => String(text ?? '')).filter(Boolean)
  if (nameWords.length > SHORT_NAME) texts.push(nameWords.join(' '))
  return sentences.some((sentence, at) => {
    if (!counts(sentence.trim())) return false
    // In "I am allergic to nuts. Remember that.", the fact is in the sentence before.
    const pointsBack = tellingStems(sentence).length === 0
    const request = pointsBack ? (sentences[at - 1] ?? '') : sentence
    const said = new Set(tellingStems(request))
    return (
      texts.every((text) => tellingStems(text).every((word) => said.has(word))) &&
      DENIES.test(String(body)) === DENIES.test(request.replace(DO_NOT_FORGET, ''))
    )
  })
}
