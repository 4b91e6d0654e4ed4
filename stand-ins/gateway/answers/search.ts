// Finds the passage that answers a question best, or none: no answer is better than a wrong one.

import { readTimes } from '../../../src/shared/dates/read-times.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { escapeRe } from '../../../src/shared/text.ts'
import { isDecision, isQuestion, weight } from './kinds.ts'
import type { Passage } from './passages.ts'
import { isChinese, languageFor, type Sentence } from './speech.ts'
import { wordsOf } from './topics.ts'
import { upper, voice } from './wording.ts'

/** A shorter answer is quoted together with the next sentence. */
const SHORT = 30
const CHINESE_ASKING = /什么时候|什么|多少|几个|怎么|哪[些个天里]|谁|有没有|我们|[是的有吗呢要]/g

interface Kind {
  asks: RegExp
  /** What an answer to this kind of question contains, besides the question's own words. */
  tells: Pick<RegExp, 'test'>
  /** An answer without this is useless: "Let's talk about the price" doesn't answer a question about the price. */
  isNeeded?: true
}

const KINDS: Kind[] = [
  {
    asks: /how much|cost|price|budget|多少钱|价格|报价|预算/i,
    tells: /[€£$]|euros?|pounds|dollars|thousand|budget|[万千百块元]|折/i,
    isNeeded: true,
  },
  {
    asks: /\bwhen\b|date|deadline|what day|什么时候|几号|哪天|时间/i,
    tells: { test: (text) => readTimes(text).length > 0 },
    isNeeded: true,
  },
  {
    asks: /how many|how long|多少|几个|多久/i,
    tells:
      /\d|\b(?:two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|\w+ty|\w+teen|hundred)\b|[二三四五六七八九十]+[个天周月]/i,
    isNeeded: true,
  },
  {
    asks: /\bwho\b|谁/i,
    tells: /^(?!The )\p{Lu}[\p{L} ]+(?:: | is )|^\p{L}+(?:：|是)|\bI(?:'ll| will)\b|我/u,
  },
  {
    asks: /\bwhy\b|为什么|原因/i,
    tells: /because|since|so that|depends|would|因为?|由于|无法|尚未/i,
    isNeeded: true,
  },
]

/** The best answer, with its source; null if no passage answers the question. */
export function findAnswer(question: string, passages: Passage[]): { text: string; source: string } | null {
  const looksFor = KINDS.filter(({ asks }) => asks.test(question))
  const topic = topicOf(question)
  if (!isCovered(topic, passages.map(({ topic, text }) => `${topic} ${text}`).join(' '))) return null
  const overlap = overlapWith(question, passages)

  const scores = passages.map((one, index) => {
    if (isQuestion(one)) return 0
    const before = one.isWritten ? undefined : passages[index - 1]
    const isHeading = looksFor.some(({ asks }) => asks.test(one.topic))
    const surroundings = `${one.topic} ${before?.text} ${one.text}`
    if (!isHeading && !isCovered(topic, surroundings)) return 0
    // If somebody asked the same question in the meeting, the next sentence is its answer.
    const answers = before ? overlap(before.text) * (isQuestion(before) ? 1.2 : 0.4) : 0
    const about = overlap(one.topic) || isHeading ? 3 : 0
    const fits = overlap(one.text) + answers + about
    if (!fits) return 0
    if (looksFor.some(({ isNeeded, tells }) => isNeeded && !tells.test(one.text))) return 0
    const kind = looksFor.filter(({ tells }) => tells.test(one.text)).length * 2
    // Later sentences count more, since people may have changed their minds.
    const later = index / passages.length
    return (
      fits +
      kind +
      later +
      (isDecision(one) ? 2 : 0) +
      (one.isWritten ? 3 : 0) +
      (one.isMain ? 1 : 0) +
      weight(one) / 4
    )
  })
  const at = scores.indexOf(Math.max(...scores))
  const best = passages[at]
  if (!best || !scores[at]) return null
  const next = passages[at + 1]
  const goesOn = !best.isWritten && best.text.length < SHORT && next?.who === best.who
  return { text: quote(goesOn ? [best, next] : [best]), source: best.source }
}

/** The words that name what a question is about, without those that only ask for a price, a day and the like. */
function topicOf(question: string): RegExp[] {
  return stemsOf(question.replace(CHINESE_ASKING, ' '))
    .filter((word) => !KINDS.some(({ asks }) => asks.test(word)))
    .map((word) => new RegExp(isChinese(word) ? word : `(?<!\\p{L})${escapeRe(word)}`, 'iu'))
}

/** Whether a text is about the same as a question. */
export const speaksOf = (question: string, text: string) => isCovered(topicOf(question), text)

/** Whether a text has most words of a topic. "When is Lena's holiday?" has no answer if only Lena is mentioned, but no holiday. */
function isCovered(topic: RegExp[], text: string): boolean {
  const missing = topic.filter((word) => !word.test(text))
  return missing.length === 0 || 2 * missing.length < topic.length
}

/** The words of a question. English words are cut, so that other endings match too. */
function stemsOf(question: string): string[] {
  return wordsOf(question).map((word) =>
    isChinese(word) ? word : word.slice(0, Math.max(4, word.length - 2)),
  )
}

/** Returns a function that measures how many words of the question a text contains. Rare words count more. */
function overlapWith(question: string, passages: Passage[]): (text: string) => number {
  const characters =
    question
      .replace(CHINESE_ASKING, '')
      .match(/\p{Script=Han}/gu)
      ?.join('') ?? ''
  const pairs = [...characters].slice(1).map((character, index) => characters[index]! + character)
  const rarity = new Map<string, number>()
  for (const part of new Set([...stemsOf(question), ...pairs])) {
    const count = passages.filter(({ text }) => text.toLowerCase().includes(part)).length
    if (count) rarity.set(part, Math.log(1 + passages.length / count))
  }
  return (text) => {
    const lower = text.toLowerCase()
    return [...rarity].reduce((sum, [part, rare]) => sum + (lower.includes(part) ? rare : 0), 0)
  }
}

/** What somebody said in one or more sentences, with their name and the time. */
export function quote(said: Sentence[]): string {
  const { who, at, text: first } = said[0]!
  const language = languageFor(first)
  const text = said.map((one) => one.text).join(textIn(language, { en: ' ', zh: '' }))
  if (!who) return text
  const time = at && textIn(language, { en: ` (${at})`, zh: `（${at}）` })
  return (
    textIn(language, { en: `${upper(voice(who))}: “${text}”`, zh: `${voice(who, language)}：「${text}」` }) +
    time
  )
}
