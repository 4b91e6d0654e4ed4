// How alike the words of two memories are.

import { pairsIn } from '../../shared/terms.ts'

interface Described {
  name: string
  description: string
  aliases?: string[]
}

/** Tells how like this one others are, from 0 to 1. */
export function likenessTo(one: Described): (other: Described) => number {
  const words = grams(wordsOf(one))
  return (other) => jaccard(words, grams(wordsOf(other)))
}

/** Two colleagues of one surname have nearly the same words too. "ann-lee" and "colleague-ann-lee" are one person. */
export function isNameWithin(one: string, other: string): boolean {
  const [fewer, more] = [new Set(one.split('-')), new Set(other.split('-'))].sort((a, b) => a.size - b.size)
  return [...fewer!].every((word) => more!.has(word))
}

function wordsOf({ name, description, aliases = [] }: Described): string {
  return [name.replaceAll('-', ' '), description, ...aliases].join(' ')
}

/**
 * Latin words, and each two neighbouring Chinese characters. Common words count too, unlike in `terms`: the likeness from
 * which on two memories say the same is measured with them.
 */
function grams(words: string): Set<string> {
  const lower = words.toLowerCase()
  const chinese = lower.replace(/[^\u4e00-\u9fff]+/g, '')
  return new Set([...(lower.match(/[a-z0-9]+/g) ?? []), ...pairsIn(chinese)])
}

/** How much two sets have in common, from 0 to 1. */
function jaccard(one: Set<string>, other: Set<string>): number {
  const shared = [...one].filter((gram) => other.has(gram)).length
  return shared && shared / (one.size + other.size - shared)
}
