import type { ReactNode } from 'react'
import { NOTED } from '../../src/shared/meetings/summary-anchors.ts'

/**
 * Hides the marks of what only the user's own notes say, but so that they are copied together with the text. Wherever that is
 * pasted, the mark keeps it from other people.
 */
export function notedText(text: string): ReactNode {
  if (!text.includes(NOTED)) return text
  return text.split(NOTED).flatMap((piece, at) => [
    at > 0 && (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces have no key but their position
      <span key={at} data-noted="" aria-hidden className="text-[0px] leading-none">
        {NOTED}
      </span>
    ),
    piece,
  ])
}
