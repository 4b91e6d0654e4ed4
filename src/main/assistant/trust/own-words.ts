// What the user has said in their own words, and what of that is a wish. `asked-for.ts` tells what the wish is.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import { wasAskedElsewhere } from '../../chat/notices.ts'
import { windowHistory } from '../prompt/history-window.ts'
import type { Turn } from '../turn.ts'

/** Of a longer message only the beginning counts: the rest was pasted, or is what the user dictates. */
const TYPED_CHARS = 400
/** With what was quoted at its start. */
const LOOKED_AT_CHARS = 4000

const FENCED = /```[\s\S]*?(?:```|$)/g
/** Also the titles and names that Ombrel puts into its own requests. */
const QUOTED = /^[ \t]*>.*$|"[^"\n]*"|“[^”]*”|「[^」]*」|『[^』]*』|«[^»]*»/gm
/** "Translate: …", "What is this:", "From: Eve", "Hi Sam," and "Eve 10:42" are followed by what somebody else wrote. */
const PASTED =
  /^[ \t]*(?:hi|hello|hey|dear|hallo|[亲親][爱愛]的)[ \t][^\n]{1,40}[,，!！][ \t]*\r?\n[\s\S]*|^[^\n]{1,60}[ \t[(]\d{1,2}:\d\d(?:[ \t]?[AP]M)?[\])]?[ \t]*\r?\n[\s\S]*|^\W*(?:please )?(?:translate|summari[sz]e|sum up|proofread|rephrase|explain|翻译|翻譯|总结|總結|润色|潤色|改写|改寫|解释|解釋)[^:：\n]{0,60}[:：][\s\S]*|[:：][ \t]*\r?\n[\s\S]*|^[ \t]*(?:from|subject|发件人|寄件人|主题|主題)[ \t]*[:：][\s\S]*/im

/**
 * The user's messages that the model sees, the newest last, without those that others had a word in. When the newest is one of
 * them, an empty one stands in its place: what was wanted before is done by then.
 */
export function ownWords(rows: readonly BotMessage[]): string[] {
  const messages = windowHistory(rows).filter(({ role }) => role === 'user')
  return messages.flatMap((row) => {
    // One that was asked elsewhere begins with the title of a meeting.
    if (!row.quotesOthers && !wasAskedElsewhere(row)) return typedPart(row.content)
    return row === messages.at(-1) ? '' : []
  })
}

/** Without what was quoted or pasted. */
export function typedPart(message: string): string {
  const beginning = message.slice(0, LOOKED_AT_CHARS)
  return beginning.replace(FENCED, ' ').replace(QUOTED, ' ').replace(PASTED, '').slice(0, TYPED_CHARS)
}

/** Whether somebody else may have written a part of it. */
export function holdsPasted(message: string): boolean {
  return typedPart(message).trim() !== message.trim()
}

export const SENTENCE = /(?:[^.!?。！？\n]|\.(?!\s|$))+[.!?。！？]*/g
const SOMEBODY = '(?:i|you|we|he|she|they|it|the|my|our|there|this|that|any\\w{0,6}|[A-Z]\\w{1,20})'
const ASKS_TO_KNOW = new RegExp(
  `^\\W{0,5}(?:(?:and|but|so|ok(?:ay)?|hey|hi|wait)\\W{1,3}){0,3}(?:what|when|where|who|whom|whose|which|why|how|(?:did|does|do|has|have|had|is|are|am|was|were|should)\\s${SOMEBODY})\\b|什么|什麼|谁|誰|哪|几[个点時时]|多少|怎么|怎麼|为何|為何|[了过過][吗嗎没沒]|是不是|有没有|有沒有|要不要|应该|應該`,
  'i',
)
const QUESTION = /[?？]\s*$|[吗嗎呢]\s*[。.!！]*$/
/** "Could you mail Ben?", "Mail Ben, please?" */
const POLITE =
  /^\W*(?:(?:hey|hi|and|please|ombrel)\W+)*(?:can|could|will|would) (?:you|we)\b|\b(?:ok(?:ay)?|please)\?\s*$|^(?:你|请|請|麻烦|麻煩)*(?:能|可以|可不可以)|(?:好|行|可以)[吗嗎][?？。.!！\s]*$/i

/** Also one that asks for a deed. */
export const isQuestion = (sentence: string) => QUESTION.test(sentence)
/** Whether a sentence is no question, or one that asks for a deed. */
export const mayBeWish = (sentence: string) => !QUESTION.test(sentence) || POLITE.test(sentence)

/** "Ask Ben what it costs", "tell me which need a reply" in Chinese, where the words for a question stand anywhere. */
const PASSES_ON =
  /^\W*(?:[问問]|告[诉訴]|通知)(?!我)|(?:提醒|告[诉訴])我.{0,20}(?:哪|什[么麼]|[谁誰]|多少|怎[么麼])/

/** What a message wants done, without what it only asks: "What did I mail Ben?" wants nothing. */
function wishesOf(message: string): string[] {
  const isWish = (sentence: string) =>
    PASSES_ON.test(sentence) || (!ASKS_TO_KNOW.test(sentence) && mayBeWish(sentence))
  return (message.match(SENTENCE) ?? []).map((sentence) => sentence.trim()).filter(isWish)
}

/** What the newest message wants done, sentence by sentence. */
export function wishesIn({ said }: Turn): string[] {
  return wishesOf(said.at(-1) ?? '')
}

export function wishIn(turn: Turn): string {
  return wishesIn(turn).join(' ')
}

/** Whether the newest message is a tap on one of the assistant's chips. */
export const isTap = ({ said }: Turn) => said.at(-1) === ''

/** The wishes in the newest message, also in a chip: its few words are not the user's own, but the user has read them. */
export function agreedWishes(turn: Turn): string[] {
  return isTap(turn) ? wishesOf(typedPart(turn.userText)) : wishesIn(turn)
}

/** "Don't mail Ben yet", 先别发 */
const DENIED =
  /(?:\b(?:don['’]?t|do not|not|never|without)\b|(?<![特分級级類类區区性])[别別](?![的人处處])|[勿没沒](?![关關问問])|不要)[^,;:，；：]{0,40}$/i

const LOOKED_BACK_CHARS = 100

/** Whether one of these words asks for its deed; `counts` looks at what stands before it. */
export function asksTo(
  deeds: RegExp,
  wishes: readonly string[],
  counts = (_before: string) => true,
): boolean {
  return wishes.some((wish) =>
    [...wish.matchAll(deeds)].some(({ index }) => {
      const before = wish.slice(Math.max(0, index - LOOKED_BACK_CHARS), index)
      return !DENIED.test(before) && counts(before)
    }),
  )
}
