// Separates XML and HTML into tags and texts. Regular expressions for a whole document would take seconds for a text
// with a hundred thousand "<".

export interface Tag {
  /** Without the prefix of its namespace. */
  name: string
  /** Whether this is an end tag, as in "</p>". */
  isEnd: boolean
  /** Whether the element has no content, as in "<br/>". */
  isEmpty: boolean
  /** Everything between "<" and ">". */
  inside: string
}

/** Yields the tags and the texts between them, in which entities such as "&amp;" are not decoded yet. */
export function* markupPieces(markup: string): Generator<string | Tag> {
  let textStart = 0
  let areQuotesClosed = true
  for (let start = markup.indexOf('<'); start >= 0; start = markup.indexOf('<', start + 1)) {
    if (!beginsTag(markup.charCodeAt(start + 1))) continue
    let end = areQuotesClosed ? tagEnd(markup, start) : markup.indexOf('>', start)
    if (end < 0 && areQuotesClosed) {
      // A quoted value that never ends was searched up to the end of the text. Doing that for each tag would take too
      // long, so quotes are ignored from here on.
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

/** The "<" in "5 < 6" doesn't begin a tag. */
function beginsTag(character: number): boolean {
  return character > SPACE && /[\w/!?]/.test(String.fromCharCode(character))
}

/** Returns the place of the next ">" that isn't in a quoted value, or -1. */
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

/**
 * Returns a function that reads the attribute with this name from a tag, with any namespace prefix. The value is empty
 * if the tag doesn't have the attribute.
 */
export function attribute(name: string): (tag: Tag) => string {
  const pattern = new RegExp(`[\\s:]${name}=(?:"([^"]*)"|'([^']*)')`)
  return ({ inside }) => {
    const [, double, single] = pattern.exec(inside) ?? []
    return decodeXmlEntities(double ?? single ?? '')
  }
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' }

/** Decodes each entity only once, since "&amp;lt;" means "&lt;" and not "<". */
export function decodeXmlEntities(text: string): string {
  return text.replace(
    /&(?:(amp|lt|gt|quot|apos|nbsp)|#[xX]([\da-fA-F]+)|#(\d+));/g,
    (written, name, hex, decimal) => {
      if (name) return ENTITIES[name]!
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
      // An impossible character stays as it is written, so that the rest of the document can still be read.
      return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : written
    },
  )
}

/** Leaves at most one empty line between two lines of text. */
export function withoutGaps(text: string): string {
  return text.replace(/\n{3,}/g, '\n\n').trim()
}
