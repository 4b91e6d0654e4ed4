// What of the log files may leave the machine: the lines that tell how the application works, without a word of what the
// user says, writes or is called.

/** The areas of the core whose lines are reported. The others quote the user's content. */
const KEEP_TAGS = new Set([
  'recording',
  'assist',
  'backend',
  'install',
  'daemon',
  'helpersGate',
  'bootstrap',
  'ipc',
  'windows',
  'renderer',
  'detector',
  'screenText',
  'sessions',
  'account',
  'userSpace',
  'finalize',
  'dictation',
  'gws',
  'share',
  'notes',
  'updater',
])

const LINE_CHARS = 600
const CLOCK_SKEW_MS = 60_000
const CORE_LINE = /^(\d{4}-\d{2}-\d{2}T[\d:.]+Z) (?:\[(?:log|warn|error)\] ?)?(?:\[([^\]]*)\])?/

/** A quoted text without blanks is a code or a name of a program; anything longer may be the user's. */
const isCode = (quoted: string) => /^[\x21-\x7e]{1,48}$/.test(quoted)

/** What pages and documents end in, unlike the files that tell how the application works. */
const DOCUMENT =
  /md|markdown|txt|rtf|csv|tsv|pdf|docx?|odt|pptx?|xlsx?|epub|msg|html?|png|jpe?g|gif|webp|heic/
const documentNamed = (name: RegExp) =>
  new RegExp(`(?<![^\\s"'(=:,;])${name.source}\\.(${DOCUMENT.source})(?![\\w-])`, 'gi')

// The order counts: whole sentences go first, then what is left is searched for secrets and addresses. A quote may have
// no end, since the replies of servers are cut before they are logged: then all that follows belongs to it.
const RULES: [pattern: RegExp, replacement: string | ((...match: string[]) => string)][] = [
  [/"((?:[^"\\]|\\.?)*)("?)/gs, (whole, quoted, end) => (end && isCode(quoted!) ? whole! : '"…"')],
  [/“([^”]*)(”?)/g, (whole, quoted, end) => (end && isCode(quoted!) ? whole! : '“…”')],
  [/「[^」]*」?/g, '「…」'],
  // The folder of a meeting: when it began and what it is called.
  [/((?:\d{4}-\d{2}-\d{2})?\/\d{2}-\d{2}-\d{2}_)[^\s"'`,;:)\]}]+/g, '$1…'],
  // The system quotes paths in single quotes; an apostrophe stands beside a letter.
  [
    /(?<![\p{L}\p{N}])'((?:[^']|'(?=[\p{L}\p{N}]))*)'?/gu,
    (whole, quoted) => (/\s/.test(quoted!) ? "'…'" : whole!),
  ],
  // With the folders that it lies in, and then with the blanks that names have.
  [documentNamed(/[^\s"'(=:,;/]*\/[^"':\n]{0,200}?/), '….$1'],
  [documentNamed(/[^\s"'(=:,;]+/), '….$1'],
  [/(?<!eyJ[\w-]*?)eyJ[\w-]{5,}\.[\w-]{8,}\.[\w-]{8,}/g, '<token>'],
  [/\b(Bearer|Basic)\s+[\w.~+/=-]{8,}/gi, '$1 <token>'],
  [/[srp]k_(?:live|test)_[A-Za-z0-9]{8,}/g, '<key>'],
  [/sk-[\w-]{16,}/g, '<key>'],
  [/[\p{L}\p{N}_.+%-]{1,64}@[\p{L}\p{N}-]+(?:\.[\p{L}\p{N}-]+)+/gu, '<email>'],
  [/\/(?:Users|home)\/[^/\s"'`:]+/g, '~'],
]

/** A log line without titles, names, addresses and secrets. */
export function scrubLine(line: string): string {
  return RULES.reduce((text, [pattern, replacement]) => text.replace(pattern, replacement as string), line)
}

/** The lines of a log that are at most `windowMs` old, fit for a report; the newest win when there are too many. */
export function logTail(
  text: string,
  now: number,
  windowMs: number,
  maxLines: number,
  maxChars = 40_000,
): string {
  const kept: string[] = []
  let lastAt = Number.NaN
  let isKept = true
  for (const raw of text.split('\n')) {
    if (!raw.trim()) continue
    const stamped = daemonLine(raw) ?? coreLine(raw)
    // A line without a time continues the one before it: a stack goes or stays with its message.
    if (stamped) {
      lastAt = stamped.at
      isKept = stamped.isKept
    }
    const isRecent = lastAt >= now - windowMs && lastAt <= now + CLOCK_SKEW_MS
    if (isKept && isRecent) kept.push(scrubLine(stamped?.text ?? raw).slice(0, LINE_CHARS))
  }
  return newest(kept.slice(-maxLines), maxChars).join('\n')
}

interface StampedLine {
  at: number
  text: string
  isKept: boolean
}

function coreLine(line: string): StampedLine | null {
  const match = CORE_LINE.exec(line)
  if (!match) return null
  const [, time, area] = match
  return { at: Date.parse(time!), text: line, isKept: area === undefined || KEEP_TAGS.has(area) }
}

/** The local service writes one JSON object a line. */
function daemonLine(line: string): StampedLine | null {
  if (!line.startsWith('{')) return null
  try {
    const { timestamp, level = '', fields } = JSON.parse(line)
    const at = Date.parse(timestamp)
    if (Number.isNaN(at)) return null
    return { at, text: `${timestamp} ${level} ${fields?.message ?? ''}`.trim(), isKept: true }
  } catch {
    return null
  }
}

function newest(lines: string[], maxChars: number): string[] {
  let size = lines.reduce((sum, line) => sum + line.length + 1, 0)
  let first = 0
  while (size > maxChars && first < lines.length - 1) size -= lines[first++]!.length + 1
  return lines.slice(first)
}
