// What the model does with the memories at night.

import { terms } from '../../../src/shared/words/terms.ts'

/** Joins memories that have the same words, and gives search words to those without any. */
export function tidyMemories(given: string) {
  const [listing = ''] = given.split(/^(?:RECENT CAPTURES|OTHER SOURCES) \(/m)
  const memories = listing
    .split(/^### /m)
    .slice(1)
    .filter((block) => !/^.* \(body cut\)\n/.test(block))
    .map((block) => {
      const [, name = '', aliases = '', body = ''] =
        /^(\S+)[\s\S]*?\naliases: (.*)\nupdated: .*\n?([\s\S]*)$/.exec(block) ?? []
      const text = body.trim()
      return { name, hasAliases: aliases !== '(none)', body: text, words: [...new Set(terms(text))].sort() }
    })
  const alike = [...Map.groupBy(memories, ({ words }) => words.join(' ')).values()]
  return {
    ops: alike.flatMap(([first, ...others]) => {
      const { name, body, words, hasAliases } = first!
      const aliases = words.slice(0, 4)
      if (others.length > 0 && words.length > 0) {
        return [{ action: 'save', name, body, aliases, from: others.map((other) => other.name) }]
      }
      return hasAliases || words.length === 0 ? [] : [{ action: 'alias', name, aliases }]
    }),
  }
}

const described = (given: string) =>
  [...given.matchAll(/^- \[(\w+)[^\]\n]*\] (.+)$/gm)].map(([, type = '', text = '']) => ({ type, text }))

/** Writes a profile of the user from the descriptions of their memories. */
export function writeProfile(given: string): string {
  const lines = described(given).slice(0, 10)
  return lines.map(({ text }) => `- ${text}`).join('\n')
}

/** Answers from the descriptions of the memories what the user often asks about. */
export function writeStandingAnswers(given: string) {
  const about = (...types: string[]) =>
    described(given)
      .filter(({ type }) => types.includes(type))
      .slice(0, 4)
      .map(({ text }) => text)
      .join('; ')
  return {
    rhythm: about('routine'),
    people: about('person'),
    style: about('preference', 'instruction'),
    projects: about('project'),
  }
}

/** Takes from other pages what they say about a person or project, with the source after each sentence. */
export function updateEntityPage(given: string) {
  const [, name = ''] = /^ENTITY: (.*) \(\w+\)$/m.exec(given) ?? []
  const sentences = [...given.matchAll(/^- \[[\d-]+\] \[\[(.*?)\]\]: (.*)$/gm)].flatMap(
    ([, source, said = '']) => {
      const words = said.replace(/^.*?## (?:Summary|摘要) /, '')
      const about = words.split(/(?<=[.!?。！？])\s*/).find((sentence) => sentence.includes(name))
      if (!about) return []
      // The words around a name can end anywhere.
      const shown = /[.!?。！？]$/.test(about) ? about : `${about.replace(/ \S*$/, '')}…`
      return [`- ${shown} [[${source}]]`]
    },
  )
  return { current: sentences.slice(0, 4).join('\n'), history: '' }
}
