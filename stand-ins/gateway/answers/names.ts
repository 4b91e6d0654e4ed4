import { MONTH_NAME, WEEKDAY_NAMES } from '../../../src/shared/dates/calendar-words.ts'
import type { Sentence } from './speech.ts'

const NO_NAME = new RegExp(`^(?:(?:${WEEKDAY_NAMES.join('|')})s?|${MONTH_NAME}|English|Chinese|I)$`, 'i')
// Finds words with a capital, except at the beginning of a sentence, where every word has one.
const CAPITALISED =
  /(?<=(?:(?<!\p{L})\p{Ll}[\p{L}'’]*|\p{N}|\p{Script=Han}|[,;:]) ?)\p{Lu}[\p{L}\p{N}]+(?: \p{Lu}[\p{L}\p{N}]+)*/gu
const COMPANY = [
  /\b(?:from|customer) (\p{Lu}\p{L}+)/gu,
  /(\p{Lu}\p{L}+) (?:sells|runs|Freight|Logistics|Foods|Ltd|Inc|GmbH)\b/gu,
  /(?:是|和|找|给|跟)(\p{Script=Han}{2}(?:物流|包装|科技|公司|集团))/gu,
]

/** Names of people, companies, products and places, the most frequent first. */
export function namesIn(speech: Sentence[]): string[] {
  return byFrequency(speech.flatMap(({ text }) => text.match(CAPITALISED) ?? []))
}

export function companiesIn(speech: Sentence[]): string[] {
  const text = speech.map((one) => one.text).join('\n')
  return byFrequency(COMPANY.flatMap((pattern) => [...text.matchAll(pattern)].map((found) => found[1]!)))
}

function byFrequency(names: string[]): string[] {
  const count = Map.groupBy(
    names.filter((name) => !NO_NAME.test(name)),
    (name) => name,
  )
  return [...count.keys()].sort((a, b) => count.get(b)!.length - count.get(a)!.length)
}
