import { terms } from './terms.ts'

const LEFT_OUT = '[…]'
/** Splits long passages: what somebody says without a pause may be as long as a whole meeting. */
const LONG_PASSAGE = /[\s\S]{1,800}(?=\s|$)|[\s\S]{1,800}/g
/** How much a passage gains from the weight of the passage beside it, which helps to understand that one. */
const BESIDE = 0.4
/** The fractional parts of the multiples of this number are spread evenly between 0 and 1. */
const GOLDEN = 0.618034

/**
 * The passages of a text that a question is about, in their order, with "[…]" where something is left out. If the words of the
 * question don't occur, the passages are taken from all parts of the text.
 */
export function passagesFor(question: string, text: readonly string[], mostChars: number): string {
  const whole = text.join('\n')
  if (whole.length <= mostChars) return whole
  const passages = text.flatMap((passage) => passage.match(LONG_PASSAGE) ?? [])
  const sought = new Set(terms(question))
  const found = passages.map((passage) => new Set(terms(passage).filter((term) => sought.has(term))))
  const frequency = new Map<string, number>()
  for (const term of found.flatMap((own) => [...own])) frequency.set(term, (frequency.get(term) ?? 0) + 1)
  const weights = found.map((own) =>
    [...own].reduce((sum, term) => sum + Math.log(1 + passages.length / frequency.get(term)!), 0),
  )
  const ranked = passages
    .map((passage, at) => ({
      at,
      length: passage.length + LEFT_OUT.length + 2,
      weight: weights[at]! + BESIDE * Math.max(weights[at - 1] ?? 0, weights[at + 1] ?? 0),
      chance: (at * GOLDEN) % 1,
    }))
    .sort((one, other) => other.weight - one.weight || one.chance - other.chance)

  let room = mostChars
  const chosen: number[] = []
  for (const { at, length } of ranked) {
    if (length > room) continue
    room -= length
    chosen.push(at)
  }
  chosen.sort((one, other) => one - other)
  return chosen
    .flatMap((at, place) =>
      at === (chosen[place - 1] ?? -1) + 1 ? passages[at]! : [LEFT_OUT, passages[at]!],
    )
    .join('\n')
}
