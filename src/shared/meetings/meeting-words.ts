// Patterns that recognise when a message refers to certain recorded meetings.

import { MONTH_NAME, WEEKDAY_NAMES } from '../dates/calendar-words.ts'
import { pastDays } from '../dates/date-window.ts'
import { dayOf } from '../dates/days.ts'
import { numberOf } from '../dates/number-words.ts'

const anyOf = (...forms: string[]) => `(?:${forms.join('|')})`

/** 会 means "meeting", but also "will", as in 明天会下雨 ("it will rain tomorrow"). The words around it decide. */
export const CHINESE_MEETING = anyOf(
  // Not 会议室, a room.
  '会议(?!室)',
  // 开会, 这个会, 什么会; not 为什么会, 有会员.
  '(?<=[的个场次开有些周例晨站]|(?<!为)什么)会(?!不会|议|员|计|话|客|费)',
  // 会上说, 会决定, 会定了, and 会 at the end; not 会上涨.
  '会(?=上(?![涨升班线学来去])|里|[说讲聊谈定]了|决定|讨论|[\\s，,。.？?！!]|$)',
)

export const ENGLISH_MEETING = anyOf(
  ...['meeting', 'call', 'sync', 'stand-?up', 'interview', '1:1', 'one-on-one'],
  ...['session', 'conversation', 'discussion', 'chat with'],
)

const CHINESE_MOMENT = anyOf(
  ...['[那这]个', '上一?次', '最近一次', '刚[才刚]', '[昨前今]天', '上周'],
  ...['(?:周|星期)[一二三四五六日天]', '\\d{1,2}[月号日]'],
)

const ENGLISH_DAY = `(?:yesterday|today|${WEEKDAY_NAMES.join('|')})(?:['’]?s)?`

const WORD = "[\\w'’-]{1,20}\\s"
/**
 * Some words between "the" and "call", as in "the last pricing call", but not "remind me that I should call Ann" or "the price in
 * this call".
 */
const FEW_WORDS = `(?:(?!(?:i|we|you|he|she|they|me|to|and|or|an?|should|will|can|must|have|need|in|on|at|of|from|about|during)\\b)${WORD}){0,3}`

const PARTICULAR = new RegExp(
  anyOf(
    // 昨天跟李娜的会 ("yesterday's meeting with Li Na")
    `${CHINESE_MOMENT}[^。.!?\\n]{0,12}${anyOf(CHINESE_MEETING, '讨论', '电话', '面试', '沟通', '评审', '访谈', 'call')}`,
    ...['[周例晨站]?会上(?![涨升班线学来去])', '会里', '[那这]场', '纪要里'],
    // "Yesterday's pricing call"
    `\\b(?:the|that|this|last|our|my)\\s${FEW_WORDS}${ENGLISH_MEETING}\\b`,
    `\\b${ENGLISH_DAY}\\s${FEW_WORDS}${ENGLISH_MEETING}s?\\b`,
    '\\b(?:in the meeting|on the call|we (?:just )?(?:talked|discussed|decided|agreed)|just now)\\b',
    // "I just had a call with Ann", but not "I just had lunch".
    `\\bjust (?:finished|had)\\b(?=\\W{0,5}$|[^.!?\\n]{0,20}\\b${ENGLISH_MEETING}\\b)`,
  ),
  'i',
)

/** Messages about a meeting that has no record yet. */
const PLANS = new RegExp(
  anyOf(
    // "Prepare for the pricing call", "Prepare me for today's call with Acme"
    `\\b(?:(?:prepare|late|agenda|invit\\w{1,6}|room) (?:me |us )?(?:for|to)|record(?:ing)?|cancel|move|(?:re)?schedule|postpone|join)\\s(?:the|this|that|my|our|\\w{1,20}['’]s)\\s(?:${WORD})?${ENGLISH_MEETING}\\b`,
    // 我迟到了，他们说了什么 ("I was late, what did they say?") is about the record.
    '我[^，,。.？?！!]{0,6}(?:(?<![今昨明])晚到|迟到|晚点到|赶不上)(?!.{0,40}了什么)',
    ...['(?:准备(?:一下)?|取消|推迟|开始录)[这那]', '会议?(?:取消|推迟|改到)', '待会'],
    // 昨天有哪些会 ("which meetings were there yesterday") asks for a list.
    `(?:哪些|哪几[个场]|[几多]少?[个场]|什么|有)${CHINESE_MEETING}`,
  ),
  'i',
)
const AHEAD = new RegExp(
  `\\b(?:tomorrow|upcoming|next\\s(?:week|month|\\w+day|${FEW_WORDS}${ENGLISH_MEETING}))\\b|[明后]天|下周|下个?月`,
  'i',
)

const TOLD =
  /\b(?:did|have|had) (?:we|they) (?:say|said|talk|discuss|decide|agree)|\bwhat (?:has |was )?(?:changed|said|decided|agreed|discussed)\b|我们.{0,8}[说讲聊谈定]了/i

export const isAboutPlans = (message: string) => PLANS.test(message)

/** Times that `dateWindow` doesn't read, since they are no certain days. */
const VAGUE_TIME = new RegExp(
  `\\b(?:ago|last (?:${MONTH_NAME}|spring|summer|autumn|fall|winter|quarter)|(?:in|from) 20\\d\\d|christmas|easter|first ${FEW_WORDS}${ENGLISH_MEETING})\\b|[去前]年|上个?季度`,
  'i',
)

/** For "the meeting last March", the latest meetings are surely the wrong ones. */
export const namesVagueTime = (message: string) => VAGUE_TIME.test(message)

/** Finds the words that refer to a meeting, such as "the pricing call"; empty for "what did we decide yesterday", and else null. */
export function meetingSpokenOf(message: string, now = Date.now()): string | null {
  const [day] = pastDays(message, now)
  const isPast = day !== undefined && day.from! < dayOf(now)
  if (isAboutPlans(message) || (!isPast && AHEAD.test(message))) return null
  const phrase = PARTICULAR.exec(message) ?? SEVERAL.exec(message)
  return phrase?.[0] ?? (isPast && TOLD.test(message) ? '' : null)
}

const LATEST = new RegExp(
  anyOf(
    `(?:上一?次|最近一次|刚[才刚]).{0,6}${CHINESE_MEETING}`,
    `\\b(?:last|latest|most recent)\\s${FEW_WORDS}${ENGLISH_MEETING}\\b`,
  ),
  'i',
)

/** Returns the words for the latest meeting of a kind, as in "the last pricing call", or null. */
export function latestAskedFor(message: string): string | null {
  return LATEST.exec(message)?.[0] ?? null
}

/** During a meeting, "last time" is the one before it. Otherwise it may be the last chat. */
export function saysLastTime(message: string): boolean {
  return /\b(?:last|previous) time\b|上一?次|上回/i.test(message)
}

const COUNT = '\\d{1,2}|two|three|four|five|six|few|several|couple of'
const SEVERAL = new RegExp(
  anyOf(
    `\\b(?:last|past|previous|recent|latest|earlier)\\s(?:(${COUNT})\\s)?${FEW_WORDS}(?:${ENGLISH_MEETING}|time)s\\b`,
    `(?:之?前|过去|最近|上)(?:面|的|这)?([几两二三四五六]|\\d{1,2})[次个场](?:.{0,6}${CHINESE_MEETING})?`,
    ...['历次', '往次', '之前的会'],
  ),
  'i',
)

/** For "the last two pricing calls", returns these words and the number; null if the message doesn't ask for several meetings. */
export function severalAskedFor(message: string): { words: string; count: number } | null {
  const [words, english, chinese] = SEVERAL.exec(message) ?? []
  if (!words) return null
  return { words, count: numberOf(english ?? chinese ?? 'few') }
}

/** Whether a message means all meetings of the days that it names, as in "yesterday's calls". */
export function meansAll(message: string): boolean {
  return new RegExp(`\\b${ENGLISH_MEETING}s\\b`, 'i').test(message)
}

export function saysJustNow(message: string): boolean {
  return /刚[才刚]|\bjust (?:now|finished|had|talked)\b/i.test(message)
}
