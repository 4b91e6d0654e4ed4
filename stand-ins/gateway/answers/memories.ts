import { terms } from '../../../src/shared/terms.ts'

const KINDS: [RegExp, string][] = [
  [/\b(?:prefer|like|love|hate)s?\b|喜欢|讨厌/i, 'preference'],
  [/\bdecided\b|决定/i, 'decision'],
  [/\bI(?:'m| am| live| work)\b|我是|我住/i, 'user'],
]

/** Files a sentence that the user wants remembered, in the user's own words. */
export function fileMemory(sentence: string) {
  const words = [...new Set(terms(sentence))]
  const [, type = 'fact'] = KINDS.find(([pattern]) => pattern.test(sentence)) ?? []
  return {
    name: words.slice(0, 4).join('-'),
    description: sentence,
    type,
    body: sentence,
    aliases: words.slice(0, 6),
  }
}
