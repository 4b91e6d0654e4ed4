// Measures how alike two memories are by their words.

import { EAST_ASIAN } from '../../shared/words/east-asian.ts'
import { likenessOf, pairsIn } from '../../shared/words/terms.ts'
import { wordsWithin } from '../../shared/words/word-edges.ts'

interface Described {
  name: string
  description: string
  aliases?: string[]
}

/** Returns a function that tells how alike another memory is to this one, from 0 to 1. */
export function likenessTo(one: Described): (other: Described) => number {
  const words = wordsOf(one)
  return (other) => likenessOf(words, wordsOf(other))
}

const ASIAN = new RegExp(`[${EAST_ASIAN}]+`, 'g')

/**
 * Returns the words of a memory; in Chinese, Japanese and Korean, each two neighbouring characters. Common words such
 * as "the" count too, because the limits for "says the same" were measured with them.
 */
function wordsOf({ name, description, aliases = [] }: Described): Set<string> {
  const text = [name.replaceAll('-', ' '), description, ...aliases].join(' ').toLowerCase()
  const asian = text.match(ASIAN)?.join('') ?? ''
  const words = text.replace(ASIAN, ' ').match(/[\p{L}\p{N}][\p{L}\p{M}\p{N}]*/gu) ?? []
  return new Set([...words.flatMap(wordsWithin), ...pairsIn(asian)])
}
