// Recognises promises, decisions, open points and facts by the words that people use for them.

import { isChinese, type Sentence } from './speech.ts'

const PROMISE = [
  /\bI(?:'ll| will|'m going to) (?!(?:take it|share my screen|be|see|say|admit|think|miss|never|just|get|grab|stop|wait)\b)/i,
  /\bremind me to |提醒我|(?<![我还不])记得/i,
  /我(?:来|负责|去|会(?!一起)|马上|再|[今明后]天|下?周.|\d+月)(?!就?要|面试|可以|想|[过了]|看看)/,
]
const DECISION = [
  /\blet's (?:go with|drop|try|keep|offer)\b(?! in touch)/i,
  /\bwe(?:'re| are|'ve)? (?:agreed|decided)\b|^(?:agreed|decided)[.:,] \w/i,
  /\bso the (?:goal|scope|price|plan) is\b|\bwe start on\b|\bis included\b/i,
  /那就(?!先这样|到这里|这样|[好是行]|麻烦|谢谢)|决定[用先把给]|(?:^|，)那这批/,
]
const DECIDED_LATER = [/要做决定|[前午再]决定/, /\bdecide (?:on|by|until)\b/i]
const OPEN = [
  /\b(?:still|is) open\b|\bdon't know yet\b|\bnot sure\b|\bcan't promise\b|\bhaven't decided\b/i,
  /待定|没有?定|不确定|还要再看|再讨论/,
]
const NUMBER =
  /(?:two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|(?:thir|four|fif|six|seven|eigh|nine)teen|(?:twen|thir|for|fif|six|seven|eigh|nine)ty|hundred|thousand|percent|half)/
    .source
const FACTS = new RegExp(
  `\\d+|\\b${NUMBER}\\b|[二两三四五六七八九十百千万]+[个块天月号折家周期分]|百分之`,
  'gi',
)
const PERSONAL = /\b(?:I|I'm|I've|I'd|I'll|my|me|you|your)\b|[我你您]/

const says = (patterns: RegExp[], { text }: Sentence) => patterns.some((pattern) => pattern.test(text))

export const isQuestion = ({ text }: Sentence) => /[?？]$/.test(text)
export const isOpen = (one: Sentence) => !isQuestion(one) && says(OPEN, one)
export const isPromise = (one: Sentence) => !isQuestion(one) && !isOpen(one) && says(PROMISE, one)
export const isDecision = (one: Sentence) =>
  !isQuestion(one) && !isOpen(one) && says(DECISION, one) && !says(DECIDED_LATER, one)

// Finds sentences that can't be understood without the one before, such as "Two weeks, maybe three".
const LEANS = new RegExp(
  `^(?:(?:and|but|so|then|yes|no),? )?(?:he|she|it|they|that|this|these|those|her|his|their|its|an?|${NUMBER})\\b|^[他她它这那]`,
  'i',
)

/** Whether a sentence tells something to readers who weren't there. Small talk has no numbers, or is about the speaker. */
export const isTelling = (one: Sentence) => weight(one) > 2 && !LEANS.test(one.text)

/** How much a sentence tells readers who weren't there. */
export function weight(one: Sentence): number {
  if (isQuestion(one) || one.text.length < (isChinese(one.text) ? 10 : 26)) return 0
  const facts = one.text.match(FACTS)?.length ?? 0
  return 1 + 2 * Math.min(facts, 3) - (PERSONAL.test(one.text) ? 1.5 : 0)
}
