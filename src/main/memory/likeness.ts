// How alike the words of two memories are.

import { likenessOf, pairsIn } from '../../shared/terms.ts'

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

/**
 * Latin words, and each two neighbouring Chinese characters. Common words count too, unlike in `terms`: the likeness from
 * which on two memories say the same is measured with them.
 */
function wordsOf({ name, description, aliases = [] }: Described): Set<string> {
  const text = [name.replaceAll('-', ' '), description, ...aliases].join(' ').toLowerCase()
  const chinese = text.replace(/[^\u4e00-\u9fff]+/g, '')
  return new Set([...(text.match(/[a-z0-9]+/g) ?? []), ...pairsIn(chinese)])
}
