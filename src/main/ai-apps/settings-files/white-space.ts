// Line ends and white space in the settings files of other programs, which keep their style when Ombrel changes them.

/** Returns the first position that holds neither a space nor a tab. */
export function skipBlanks(text: string, from: number): number {
  let at = from
  while (text[at] === ' ' || text[at] === '\t') at++
  return at
}

/** Whether the text holds nothing but spaces, tabs and what is left of Windows line ends. */
export function isBlank(text: string): boolean {
  return /^[ \t\r]*$/.test(text)
}

export function lineEndOf(text: string): '\r\n' | '\n' {
  return text.includes('\r\n') ? '\r\n' : '\n'
}
