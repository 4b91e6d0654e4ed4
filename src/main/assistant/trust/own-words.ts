// Finds the user's own words in their messages, without pasted or quoted texts, and the sentences among them that request
// something. `asked-for.ts` then compares a request with what the assistant wants to do.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import { wasAskedElsewhere } from '../../chat/notices.ts'
import { windowHistory } from '../prompt/history-window.ts'
import type { Turn } from '../turn.ts'

/** Only the beginning of a longer message counts as the user's own words. The rest was probably pasted. */
const TYPED_CHARS = 400
/** This much of a message is examined, including quoted texts at its beginning. */
const LOOKED_AT_CHARS = 4000

const FENCED = /```[\s\S]*?(?:```|$)/g
/**
 * Quoted lines and texts in quotation marks. Ombrel also uses these marks for titles in the messages that it suggests.
 */
const QUOTED = /^[ \t]*>.*$|"[^"\n]*"|“[^”]*”|「[^」]*」|『[^』]*』|«[^»]*»/gm
/**
 * Everything from the first sign of a pasted text on. After "Translate: …", "What is this:", "From: Eve", "Hi Sam," or
 * "Eve 10:42" follows what somebody else wrote.
 */
const PASTED =
  /^[ \t]*(?:hi|hello|hey|dear|hallo|[亲親][爱愛]的)[ \t][^\n]{1,40}[,，!！][ \t]*\r?\n[\s\S]*|^[^\n]{1,60}[ \t[(]\d{1,2}:\d\d(?:[ \t]?[AP]M)?[\])]?[ \t]*\r?\n[\s\S]*|^\W*(?:please )?(?:translate|summari[sz]e|sum up|proofread|rephrase|explain|翻译|翻譯|总结|總結|润色|潤色|改写|改寫|解释|解釋)[^:：\n]{0,60}[:：][\s\S]*|[:：][ \t]*\r?\n[\s\S]*|^[ \t]*(?:from|subject|发件人|寄件人|主题|主題)[ \t]*[:：][\s\S]*/im

/**
 * The user's own words in each message that the model sees, the newest last. Messages that may quote other people are
 * left out. If the newest one is among them, it is replaced by an empty text, so that an older request isn't taken for
 * the current one.
 */
export function ownWords(rows: readonly BotMessage[]): string[] {
  const messages = windowHistory(rows).filter(({ role }) => role === 'user')
  return messages.flatMap((row) => {
    // A question from another screen begins with the title of a meeting, which somebody else may have chosen.
    if (!row.quotesOthers && !wasAskedElsewhere(row)) return typedPart(row.content)
    return row === messages.at(-1) ? '' : []
  })
}

/** The part of a message that the user has typed, without quoted and pasted texts. */
export function typedPart(message: string): string {
  const beginning = message.slice(0, LOOKED_AT_CHARS)
  return beginning.replace(FENCED, ' ').replace(QUOTED, ' ').replace(PASTED, '').slice(0, TYPED_CHARS)
}

/** Whether somebody else may have written a part of the message. */
export function holdsPasted(message: string): boolean {
  return typedPart(message).trim() !== message.trim()
}

export const SENTENCE = /(?:[^.!?。！？\n]|\.(?!\s|$))+[.!?。！？]*/g
/** After "have" and "do", any other word begins a request: "Have Ben send me the offer", "Do tell Ben". */
const SEVERAL = '(?:i|you|we|they|the|my|our|these|those|there|any\\w{0,6}|\\w{1,20} and)'
const ASKS_TO_KNOW = new RegExp(
  `^\\W{0,5}(?:(?:and|but|so|ok(?:ay)?|hey|hi|wait)\\W{1,3}){0,3}(?:(?:what|when|where|who|whom|whose|which|why|how)\\b|(?:did|does|has|had|is|are|am|was|were|should)\\s\\S|(?:do|have)\\s${SEVERAL}\\b)|什么|什麼|谁|誰|哪|几[个点時时]|多少|怎么|怎麼|为何|為何|[了过過][吗嗎没沒]|是不是|有没有|有沒有|要不要|应该|應該`,
  'i',
)
const QUESTION = /[?？]\s*$|[吗嗎呢]\s*[。.!！]*$/
/** Requests in the form of a question: "Could you mail Ben?", "Mail Ben, please?". */
const POLITE =
  /^\W*(?:(?:hey|hi|and|please|ombrel)\W+)*(?:can|could|will|would) (?:you|we)\b|\b(?:ok(?:ay)?|please)\?\s*$|^(?:你|请|請|麻烦|麻煩)*(?:能|可以|可不可以)|(?:好|行|可以)[吗嗎][?？。.!！\s]*$/i

/** Includes polite requests, such as "Could you mail Ben?". */
export const isQuestion = (sentence: string) => QUESTION.test(sentence)
/** Whether a sentence is not a question, or is a polite request in the form of one. */
export const mayBeRequest = (sentence: string) => !QUESTION.test(sentence) || POLITE.test(sentence)

/**
 * Chinese requests that contain a question, such as "ask Ben what it costs" or "tell me which need a reply". In Chinese,
 * a question word may stand anywhere in a sentence, so `ASKS_TO_KNOW` matches them too.
 */
const PASSES_ON =
  /^\W*(?:[问問]|告[诉訴]|通知)(?!我)|(?:提醒|告[诉訴])我.{0,20}(?:哪|什[么麼]|[谁誰]|多少|怎[么麼])/

/** The sentences of a message that ask the assistant to do something. "What did I mail Ben?" is not among them. */
function requestsOf(message: string): string[] {
  const isRequest = (sentence: string) =>
    PASSES_ON.test(sentence) || (!ASKS_TO_KNOW.test(sentence) && mayBeRequest(sentence))
  return (message.match(SENTENCE) ?? []).map((sentence) => sentence.trim()).filter(isRequest)
}

/** The sentences of the newest message that ask the assistant to do something. */
export function requestsIn({ said }: Turn): string[] {
  return requestsOf(said.at(-1) ?? '')
}

export function requestIn(turn: Turn): string {
  return requestsIn(turn).join(' ')
}

/**
 * Whether the newest message is a tapped chip. Its words come from the assistant, so `ownWords` has an empty text for it.
 */
export const isTap = ({ said }: Turn) => said.at(-1) === ''

/** Like `requestsIn`, but also for a tapped chip: its few words are not the user's own, but the user has read them. */
export function agreedRequests(turn: Turn): string[] {
  return isTap(turn) ? requestsOf(typedPart(turn.userText)) : requestsIn(turn)
}

/** Words before a verb that negate it: "Don't mail Ben yet", 先别发. */
const DENIED =
  /(?:\b(?:don['’]?t|do not|not|never|without)\b|(?<![特分級级類类區区性])[别別](?![的人处處])|[勿没沒](?![关關问問])|不要)[^,;:，；：]{0,40}$/i

const LOOKED_BACK_CHARS = 100

/**
 * Whether a request contains one of these verbs without a negation. `counts` can also reject a verb by the words before
 * it.
 */
export function asksTo(
  actions: RegExp,
  requests: readonly string[],
  counts = (_before: string) => true,
): boolean {
  return requests.some((request) =>
    [...request.matchAll(actions)].some(({ index }) => {
      const before = request.slice(Math.max(0, index - LOOKED_BACK_CHARS), index)
      return !DENIED.test(before) && counts(before)
    }),
  )
}
