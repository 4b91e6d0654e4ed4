// Reads XML and HTML piece by piece. Patterns over whole documents take seconds for a text of a hundred thousand "<".

export interface Tag {
  /** Without the prefix of its namespace. */
  name: string
  /** As in "</p>". */
  isEnd: boolean
  /** As in "<br/>". */
  isEmpty: boolean
  /** All that stands between "<" and ">". */
  inside: string
}

/** The tags, and the texts between them as they are written. */
export function* markupPieces(markup: string): Generator<string | Tag> {
  let textStart = 0
  let areQuotesClosed = true
  for (let start = markup.indexOf('<'); start >= 0; start = markup.indexOf('<', start + 1)) {
    if (!beginsTag(markup.charCodeAt(start + 1))) continue
    let end = areQuotesClosed ? tagEnd(markup, start) : markup.indexOf('>', start)
    if (end < 0 && areQuotesClosed) {
      // The quotes of no later tag are worth a second look to the end of the text.
      areQuotesClosed = false
      end = markup.indexOf('>', start)
    }
    if (end < 0) break
    if (start > textStart) yield markup.slice(textStart, start)
    yield readTag(markup, start + 1, end)
    textStart = end + 1
    start = end
  }
  if (textStart < markup.length) yield markup.slice(textStart)
}

/** "5 < 6" begins none. */
function beginsTag(character: number): boolean {
  return character > SPACE && /[\w/!?]/.test(String.fromCharCode(character))
}

/** The next ">" that stands in no quoted value; -1 when there is none. */
function tagEnd(markup: string, start: number): number {
  let quote = 0
  for (let at = start + 1; at < markup.length; at++) {
    const character = markup.charCodeAt(at)
    if (quote) {
      if (character === quote) quote = 0
    } else if (character === GREATER) return at
    else if ((character === DOUBLE || character === SINGLE) && markup.charCodeAt(at - 1) === EQUALS)
      quote = character
  }
  return -1
}

const DOUBLE = 34
const SINGLE = 39
const EQUALS = 61
const GREATER = 62
const SLASH = 47
const COLON = 58
const SPACE = 32

function readTag(markup: string, start: number, end: number): Tag {
  const isEnd = markup.charCodeAt(start) === SLASH
  let nameStart = isEnd ? start + 1 : start
  let nameEnd = nameStart
  for (; nameEnd < end; nameEnd++) {
    const character = markup.charCodeAt(nameEnd)
    if (character <= SPACE || character === SLASH) break
    if (character === COLON) nameStart = nameEnd + 1
  }
  return {
    name: markup.slice(nameStart, nameEnd),
    isEnd,
    isEmpty: markup.charCodeAt(end - 1) === SLASH,
    inside: markup.slice(start, end),
  }
}

/** Reads one attribute of a tag, whatever the prefix of its namespace; empty when it has none. */
export function attribute(name: string): (tag: Tag) => string {
  const pattern = new RegExp(`[\\s:]${name}=(?:"([^"]*)"|'([^']*)')`)
  return ({ inside }) => {
    const [, double, single] = pattern.exec(inside) ?? []
    return decodeXmlEntities(double ?? single ?? '')
  }
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' }

/** What was replaced is not read again: "&amp;lt;" means "&lt;". */
export function decodeXmlEntities(text: string): string {
  return text.replace(
    /&(?:(amp|lt|gt|quot|apos|nbsp)|#[xX]([\da-fA-F]+)|#(\d+));/g,
    (written, name, hex, decimal) => {
      if (name) return ENTITIES[name]!
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
      // One impossible character is no reason to refuse a whole document.
      return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : written
    },
  )
}

/** At most one empty line in a row. */
export function withoutGaps(text: string): string {
  return text.replace(/\n{3,}/g, '\n\n').trim()
}
