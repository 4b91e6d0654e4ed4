const [LINE_BREAK, QUOTE, COMMA, BRACKET, BACKSLASH, BRACE] = Buffer.from('\n",[\\{')

/**
 * Returns a function that counts the values in a JSON text, to be called with each piece of it. Long texts are fast to parse,
 * many small values are not.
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
      else if (byte === COMMA || byte === BRACKET || byte === BRACE) values++
    }
    return values
  }
}
