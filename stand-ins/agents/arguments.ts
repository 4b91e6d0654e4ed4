// Reads command lines as the real agents do: an option that they don't have ends the program.

/** How many values an option takes. With "many", that is all until the next option. */
export type Options = Record<string, 0 | 1 | 'many'>

interface CommandLine {
  options: Map<string, string[]>
  words: string[]
  /** The first option that the program doesn't have. */
  unknown?: string
}

export function readArguments(args: string[], known: Options): CommandLine {
  const options = new Map<string, string[]>()
  const words: string[] = []
  const rest = [...args]
  while (rest.length > 0) {
    const word = rest.shift()!
    if (!/^--?\w/.test(word)) {
      words.push(word)
      continue
    }
    const count = known[word]
    if (count === undefined) return { options, words, unknown: word }
    const values = options.get(word) ?? []
    options.set(word, values)
    if (count === 1) values.push(rest.shift() ?? '')
    while (count === 'many' && rest.length > 0 && !/^--?\w/.test(rest[0]!)) values.push(rest.shift()!)
  }
  return { options, words }
}
