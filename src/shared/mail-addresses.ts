// Reads the people in the address field of a mail, and in what users type or copy from there.

import { inOneLine } from './text.ts'

export interface Mailbox {
  /** Empty if only the address is given. */
  name: string
  /** In lower case, and not checked. Empty for a name that stands alone. */
  address: string
}

const PIECE = /"[^"]*"|<[^\s<>@]+@[^<>]*>|[,，;；、\n]|[^",，;；、\n<]+|["<]/g
/** Some chats write a person as "@ann" or "<@U12>", which isn't an address. */
const ADDRESS = /[^\s<]@/
/** Users also put only a space between two people, as in "ann@acme.example Ben <ben@acme.example>". */
const ADDRESS_BEFORE = /^\s*[^\s@"]+@\S+(?=\s+\S)/
const isSeparator = (piece: string) => /^[,，;；、\n]$/.test(piece)

/**
 * Reads a text such as `Duarte, Ines <ines@harborline.example>; ann@acme.example`. Many mail programs write the family name first, and
 * leave out the quotation marks that belong around a name with a comma.
 */
export function mailboxesIn(text: string): Mailbox[] {
  const found: Mailbox[] = []
  /** The name before the last comma, which may be the family name of the person after it. */
  let before = ''
  let words = ''
  const endEntry = () => {
    found.push(...unbracketed(before), ...unbracketed(words))
    before = words = ''
  }
  for (const [piece] of text.matchAll(PIECE)) {
    if (piece.startsWith('<') && piece.endsWith('>')) {
      const [other = ''] = ADDRESS_BEFORE.exec(words) ?? []
      if (other) {
        found.push(...unbracketed(before), ...unbracketed(other))
        before = ''
        words = words.slice(other.length)
      }
      const isWhole = before !== '' && tidy(words) !== ''
      if (!isWhole) found.push(...unbracketed(before))
      const name = isWhole ? `${tidy(before)}, ${tidy(words)}` : tidy(words)
      found.push({ name, address: piece.slice(1, -1).trim().toLowerCase() })
      before = words = ''
    } else if (!isSeparator(piece)) {
      words += piece
    } else if (/[,，]/.test(piece) && !ADDRESS.test(words)) {
      found.push(...unbracketed(before))
      before = tidy(words)
      words = ''
    } else {
      endEntry()
    }
  }
  endEntry()
  return found
}

/** Reads what has no angle brackets: a name, or one or more addresses with other words between them. */
function unbracketed(words: string): Mailbox[] {
  const name = tidy(words)
  if (!ADDRESS.test(name)) return name ? [{ name, address: '' }] : []
  return name
    .split(' ')
    .map((word) =>
      ADDRESS.test(word) ? { name: '', address: word.toLowerCase() } : { name: word, address: '' },
    )
}

function tidy(name: string): string {
  return inOneLine(name.replace(/\\?"/g, '').replace(/^\s*'(.*)'\s*$/s, '$1'))
}
