// What the user has said in their own words. Beside words of others, what is grave is done at once only where these ask for it.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import { terms } from '../../../shared/terms.ts'
import { windowHistory } from '../prompt/history-window.ts'
import type { SkillCall } from '../tools/skill-calls.ts'
import type { Turn } from '../turn.ts'
import { isGoAhead } from './go-ahead.ts'

/** Of a longer message only the beginning counts: the rest was pasted, or is what the user dictates. */
const TYPED_CHARS = 400
/** With what was quoted at its start. */
const LOOKED_AT_CHARS = 4000

/** So begins a question from another screen, which has the title of a meeting in it. */
const FROM_ELSEWHERE = '📍 ['
const FENCED = /```[\s\S]*?(?:```|$)/g
/** Also the titles that Ombrel puts into its own requests. */
const QUOTED = /^[ \t]*>.*$|“[^”]*”|「[^」]*」|『[^』]*』|«[^»]*»/gm
/** "Translate this:" and "From: Eve" are followed by what somebody else wrote. */
const PASTED = /[:：][ \t]*\r?\n[\s\S]*|^[ \t]*(?:from|subject|发件人|寄件人|主题|主題)[ \t]*[:：][\s\S]*/im

/** The user's messages that the model sees, the newest last, without those that others had a word in. */
export function ownWords(rows: readonly BotMessage[]): string[] {
  return windowHistory(rows)
    .filter(({ role, quotesOthers }) => role === 'user' && !quotesOthers)
    .filter(({ content }) => !content.startsWith(FROM_ELSEWHERE))
    .map(({ content }) => typedPart(content))
}

function typedPart(message: string): string {
  const beginning = message.slice(0, LOOKED_AT_CHARS)
  return beginning.replace(FENCED, ' ').replace(QUOTED, ' ').replace(PASTED, '').slice(0, TYPED_CHARS)
}

const SENTENCE = /(?:[^.!?。！？\n]|\.(?!\s|$))+[.!?。！？]*/g
const SOMEBODY = '(?:i|you|we|he|she|they|it|the|my|our|there|this|that|any\\w{0,6}|[A-Z]\\w{1,20})'
const ASKS_TO_KNOW = new RegExp(
  `^\\W{0,5}(?:(?:and|but|so|ok(?:ay)?|hey|hi|wait)\\W{1,3}){0,3}(?:what|when|where|who|whom|whose|which|why|how|(?:did|does|do|has|have|had|is|are|am|was|were|should)\\s${SOMEBODY})\\b|什么|什麼|谁|誰|哪|几[个点時时]|多少|怎么|怎麼|为何|為何|[了过過][吗嗎没沒]|是不是|有没有|有沒有|要不要|应该|應該`,
  'i',
)
const QUESTION = /[?？]\s*$|[吗嗎呢]\s*$/
/** "Could you mail Ben?", "Mail Ben, please?" */
const POLITE =
  /^\W*(?:(?:hey|hi|and|please|ombrel)\W+)*(?:can|could|will|would) (?:you|we)\b|\b(?:ok(?:ay)?|please)\?\s*$|^(?:你|请|請|麻烦|麻煩)*(?:能|可以|可不可以)|(?:好|行|可以)[吗嗎][?？]?\s*$/i

/** What the newest message wants done, without what it only asks: "What did I mail Ben?" wants nothing. */
export function wishIn({ said }: Turn): string {
  const sentences = (said.at(-1) ?? '').match(SENTENCE) ?? []
  const isWish = (sentence: string) =>
    !ASKS_TO_KNOW.test(sentence) && (!QUESTION.test(sentence) || POLITE.test(sentence))
  return sentences
    .map((sentence) => sentence.trim())
    .filter(isWish)
    .join(' ')
}

const SENDS =
  /\b(?:send|e-?mail|mail|forward|reply|message|tell|invite|share|post)\b|发|發|寄|转给|轉給|回复|回覆|告诉|告訴|通知|邀请|邀請|分享/i

/** "Good, send it": to whom, the user has said before. A mere "yes" will do where no words of others are about. */
export function asksToSend(turn: Turn): boolean {
  const wish = wishIn(turn)
  return SENDS.test(wish) || (turn.othersWords === 'none' && isGoAhead(wish))
}

const REMOVES =
  /\b(?:cancel|delete|remove|drop|stop|forget|clear|erase|scrap|get rid of|take off)\b|取消|删|刪|去掉|停|忘|别再|別再|不要了|不用了|清/i

/** Whether the user asks to take this away. */
export function asksToRemove(matter: string, turn: Turn): boolean {
  const wish = wishIn(turn)
  const named = new Set(terms(wish))
  return REMOVES.test(wish) && terms(matter).some((term) => named.has(term))
}

/** What Chinese calls the things of services, whose names are English. */
const IN_CHINESE: Record<string, string> = {
  sheets: '表',
  docs: '文档',
  drive: '云盘',
  calendar: '日',
  page: '页',
}
const NO_THING = new Set('run new create update delete remove add set get apple google gws'.split(' '))

/** Whether the user speaks of the service, or the kind of thing, that a call changes: "Put this into Notion." */
export function asksForSkill({ skillId, tool, inner }: SkillCall, turn: Turn): boolean {
  const wish = wishIn(turn).toLowerCase()
  const { service, resource, helper, method } = inner
  const takesAway = /delete|remove|trash|archive|clear|cancel/i.test([tool, helper, method].join(' '))
  const things =
    [skillId, service, resource, tool]
      .join(' ')
      .toLowerCase()
      .match(/[a-z]{3,}/g) ?? []
  const isNamed = things.some(
    (thing) =>
      !NO_THING.has(thing) &&
      (wish.includes(thing.replace(/s$/, '')) || wish.includes(IN_CHINESE[thing] ?? thing)),
  )
  return isNamed && (!takesAway || REMOVES.test(wish))
}

const NAMES_A_TIME =
  /\b(?:every|each|daily|weekly|monthly|remind|schedule|tomorrow|tonight|later|morning|noon|afternoon|evening|(?:mon|tues|wednes|thurs|fri|satur|sun)days?|at \d|in \d|\d ?[ap]m)\b|每|提醒|定时|定時|明|今晚|早上|晚上|下午|[点點]|周|星期/i
/** So much of an order is the user's own, though a model words it anew. */
const OWN_PART = 0.6
/** Words that a model puts around what the user has said. */
const AROUND = new Set(
  'user users remind reminder please tell send give them their 用户 用戶 提醒'.split(' '),
)

/** Whether the user has asked for this, in about its words or for something of the kind at some time. */
export function isWordedByUser(order: string, turn: Turn): boolean {
  const wish = wishIn(turn)
  const sought = new Set(terms(order).filter((term) => !AROUND.has(term)))
  const sharedWith = (words: string) => [...new Set(terms(words))].filter((term) => sought.has(term)).length
  if (NAMES_A_TIME.test(wish) && sharedWith(wish) > 0) return true
  const shared = wish ? sharedWith(turn.said.join('\n')) : 0
  return shared > 0 && shared >= sought.size * OWN_PART
}
