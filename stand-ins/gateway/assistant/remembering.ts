import { textIn } from '../../../src/shared/interface-language.ts'
import { fileMemory } from '../answers/memories.ts'
import { upper } from '../answers/wording.ts'
import { call, doAndTell, type Move, resultOf } from './move.ts'
import type { Talk } from './talk.ts'

export function remember(talk: Talk, fact: string): Move {
  return doAndTell(talk, 'save_memory', fileMemory(upper(fact)))
}

/** Deletes a memory. Its name is found with a search first. */
export function forget(talk: Talk, what: string): Move {
  const found = resultOf(talk, 'search_memory')
  if (found === undefined) return call('search_memory', { query: what })
  const [, name] = /^- (\S+) \[/m.exec(found) ?? []
  if (name) return doAndTell(talk, 'forget_memory', { name })
  return textIn(talk.language, { en: 'I have no memory of that.', zh: '我没有记过这个。' })
}

/** Remembers a fact that the user mentions. It is sent in a block at the end of the answer, which the application saves. */
export function takeNote({ language }: Talk, fact: string): string {
  const memories = JSON.stringify({ items: [fileMemory(upper(fact))] })
  return `${textIn(language, { en: "Good to know. I'll keep that in mind.", zh: '好的，我记下了。' })}\n\n\`\`\`memory\n${memories}\n\`\`\``
}
