const [LINE_BREAK, QUOTE, BACKSLASH] = Buffer.from('\n"\\')
/** Characters that stand before a value. A field has two of them. */
const STARTS = new Set(Buffer.from(',[{:'))

/**
 * Returns a function that counts the values in a JSON text, to be called with each piece of it. Long texts are fast to parse,
 * many small values are not. Fields count twice, since they take the most time.
 */
export function valueCounter(): (piece: Uint8Array) => number {
  let isInString = false
  let isEscaped = false
  return (piece) => {
    let values = 0
    for (let at = 0; at < piece.length; at++) {
      const byte = piece[at]
      if (isEscaped) isEscaped = false
      else if (byte === QUOTE) isInString = !isInString
      // No string goes on over a line break, so each message begins anew.
      else if (byte === LINE_BREAK) isInString = false
      else if (isInString) isEscaped = byte === BACKSLASH
      else if (STARTS.has(byte!)) values++
    }
    return values
  }
}
