// How alike the words of two memories are.

import { EAST_ASIAN } from '../../shared/words/east-asian.ts'
import { likenessOf, pairsIn } from '../../shared/words/terms.ts'
import { wordsWithin } from '../../shared/words/word-edges.ts'

interface Described {
  name: string
  description: string
  aliases?: string[]
}

/** Tells how like this one others are, from 0 to 1. */
export function likenessTo(one: Described): (other: Described) => number {
  const words = wordsOf(one)
  return (other) => likenessOf(words, wordsOf(other))
}

const ASIAN = new RegExp(`[${EAST_ASIAN}]+`, 'g')

/**
 * Words, and each two neighbouring characters of East Asia. Common words count too, unlike in `terms`: the likeness from
 * which on two memories say the same is measured with them.
 */
function wordsOf({ name, description, aliases = [] }: Described): Set<string> {
  const text = [name.replaceAll('-', ' '), description, ...aliases].join(' ').toLowerCase()
  const asian = text.match(ASIAN)?.join('') ?? ''
  const words = text.replace(ASIAN, ' ').match(/[\p{L}\p{N}][\p{L}\p{M}\p{N}]*/gu) ?? []
  return new Set([...words.flatMap(wordsWithin), ...pairsIn(asian)])
}
