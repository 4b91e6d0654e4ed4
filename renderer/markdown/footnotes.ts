// Teaches markdown-it footnotes: "[^1]" in a text, and "[^1]: text of the note" on a line of its own.

import type { Env, MarkdownIt } from 'markdown-it'

interface Footnotes {
  /** The text of each note by its name. */
  texts: Map<string, string>
  /** The number of each note that is mentioned, by its name. Notes are numbered in the order of their first mention. */
  numbers: Map<string, number>
}

const DEFINITION = /^\[\^([^\]\s]{1,80})\]:[ \t]*/
const MENTION = /\[\^([^\]\s]{1,80})\]/y

function notesIn(env: Env): Footnotes {
  env.footnotes ??= { texts: new Map(), numbers: new Map() }
  return env.footnotes as Footnotes
}

/**
 * Yields the texts of the mentioned notes in the order of their numbers. If the caller finds a further note mentioned in one of
 * these texts, that note follows at the end.
 */
export function* mentionedNotes(env: Env): Generator<string> {
  const { texts, numbers } = notesIn(env)
  for (const name of numbers.keys()) yield texts.get(name)!
}

export function footnotes(reader: MarkdownIt): void {
  reader.block.ruler.before(
    'reference',
    'footnote',
    (state, start, end, isLookAhead) => {
      const linesFrom = (line: number, to = line + 1) => state.getLines(line, to, state.blkIndent, false)
      const [mark, name] = DEFINITION.exec(linesFrom(start)) ?? []
      if (!mark) return false
      if (isLookAhead) return true
      let next = start + 1
      while (next < end && !state.isEmpty(next) && !DEFINITION.test(linesFrom(next))) next++
      notesIn(state.env).texts.set(name!, linesFrom(start, next).slice(mark.length))
      state.line = next
      return true
    },
    { alt: ['paragraph', 'reference'] },
  )

  reader.inline.ruler.before('link', 'footnote', (state, isLookAhead) => {
    MENTION.lastIndex = state.pos
    const [mark, name] = MENTION.exec(state.src) ?? []
    const { texts, numbers } = notesIn(state.env)
    if (!mark || !texts.has(name!)) return false
    if (!isLookAhead) {
      if (!numbers.has(name!)) numbers.set(name!, numbers.size + 1)
      state.push('sup_open', 'sup', 1)
      state.push('text', '', 0).content = String(numbers.get(name!))
      state.push('sup_close', 'sup', -1)
    }
    state.pos += mark.length
    return true
  })
}
