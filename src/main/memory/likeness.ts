// Measures how alike two memories are by their words.

import { allWords, likenessOf } from '../../shared/words/terms.ts'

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

function wordsOf({ name, description, aliases = [] }: Described): Set<string> {
  return allWords([name.replaceAll('-', ' '), description, ...aliases].join(' '))
}
