// Reads the command line that starts a tool server, and writes it. The quotes mean what they do in a shell. No shell runs the
// command, so variables and operators such as "$HOME" or "|" are plain text.

interface CommandLine {
  command: string
  args: string[]
  env: Record<string, string>
}

interface Word {
  text: string
  /** The beginning of the text that stands there without quotes and backslashes. */
  plain: string
}

/** A word consists of one or several such pieces, such as the two in --path="My Files". A quote without an end lasts to the end. */
const PIECE =
  /(?<gap>\s+|\\\r?\n)|'(?<single>[^']*)'?|"(?<double>(?:\\["\\$`]|[^"])*)"?|\\(?<escaped>.)|(?<plain>[^\s'"\\]+|\\)/gs

const ASSIGNMENT = /^[A-Za-z_]\w*=/

function splitWords(line: string): Word[] {
  const words: Word[] = []
  let word: Word | undefined
  for (const { 0: piece, groups = {} } of line.matchAll(PIECE)) {
    const { gap, single, double, escaped, plain } = groups
    if (gap !== undefined) {
      // A backslash at the end of a line only says that the line goes on.
      if (!piece.startsWith('\\')) word = undefined
      continue
    }
    if (!word) {
      word = { text: '', plain: '' }
      words.push(word)
    }
    if (plain !== undefined && word.plain === word.text) word.plain += plain
    word.text += plain ?? single ?? escaped ?? double!.replace(/\\(["\\$`])/g, '$1')
  }
  return words
}

/** Returns null when the line has no command. Words such as KEY=value before the command belong to its environment. */
export function parseCommandLine(line: string): CommandLine | null {
  const words = splitWords(line)
  const assignments = leadingAssignments(words)
  let rest = words.slice(assignments.length)
  if (isEnv(rest[0])) {
    const more = leadingAssignments(rest.slice(1))
    const behind = rest.slice(1 + more.length)
    if (more.length > 0 && behind.length > 0) {
      assignments.push(...more)
      rest = behind
    }
  }
  const [command, ...args] = rest.map(({ text }) => text)
  if (!command) return null
  const env = assignments.map(({ text }) => {
    const end = text.indexOf('=')
    return [text.slice(0, end), text.slice(end + 1)]
  })
  return { command, args, env: Object.fromEntries(env) }
}

function leadingAssignments(words: Word[]): Word[] {
  const end = words.findIndex(({ plain }) => !ASSIGNMENT.test(plain))
  return end < 0 ? words : words.slice(0, end)
}

const isEnv = (word?: Word) => word?.text === 'env' && word.plain === 'env'

/** `parseCommandLine` reads the same command and arguments out of this line. */
export function formatCommandLine(command: string, args: readonly string[] = []): string {
  // Without quotes, these would be read as a part of the environment.
  const isMisread = ASSIGNMENT.test(command) || (command === 'env' && ASSIGNMENT.test(args[0] ?? ''))
  return [isMisread ? inQuotes(command) : quoted(command), ...args.map(quoted)].join(' ')
}

const quoted = (word: string) => (/^[\w@%+=:,./~-]+$/.test(word) ? word : inQuotes(word))
const inQuotes = (word: string) => `'${word.replaceAll("'", "'\\''")}'`

const NAMES = { ':': /^[\w!#$%&'*+.^`|~-]+$/, '=': /^[A-Za-z_]\w*$/ }

/**
 * Reads lines such as "Name: value" or "NAME=value". The value may contain the separator again. Returns null when one of the lines
 * is written differently.
 */
export function parsePairLines(text: string, separator: keyof typeof NAMES): Record<string, string> | null {
  const pairs: [string, string][] = []
  for (const line of text.split('\n')) {
    if (!line.trim()) continue
    const end = line.indexOf(separator)
    const name = line.slice(0, Math.max(end, 0)).trim()
    if (!NAMES[separator].test(name)) return null
    pairs.push([name, line.slice(end + 1).trim()])
  }
  return Object.fromEntries(pairs)
}
