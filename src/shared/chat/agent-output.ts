// What a coding agent writes while it works. The chat shows the last line of it.

import { excerpt } from '../text.ts'

const KEPT_CHARS = 4000
const SHOWN_CHARS = 120

/** Returns the part that the last line can be read from. An agent may write for hours, without any line break. */
export function endOfOutput(written: string): string {
  return written.slice(-KEPT_CHARS)
}

/** Codes for a terminal, such as colours and the title of its window. The last one may still be incomplete. */
const TERMINAL_CODES = /[\p{Cc}--\s](?:\[[\d;?]*(?:[a-z]|$)|\][^\p{Cc}]*)/giv
const CONTROL_CHARACTERS = /[\p{Cc}--\s]/gv

/** Returns the last line that isn't blank, or its end. Programs that draw their progress begin the same line again with "\r". */
export function lastLine(written: string): string {
  const text = written.replace(TERMINAL_CODES, '').replace(CONTROL_CHARACTERS, '')
  const line =
    text
      .split(/[\r\n]/)
      .findLast((one) => one.trim())
      ?.trim() ?? '…'
  return line.length <= SHOWN_CHARS ? line : `…${excerpt(line, line.length - SHOWN_CHARS, line.length)}`
}
