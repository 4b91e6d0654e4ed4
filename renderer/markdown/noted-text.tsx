import type { ReactNode } from 'react'
import { INTERNAL } from '../../src/shared/meetings/summary-anchors.ts'
import { Chip } from '../ui/chip.tsx'
import { useLanguage } from '../ui/language.ts'

const MARKS = /(\[@(?:notes|internal)\])/

/**
 * Shows a text without the marks of what other people don't get. Each mark becomes a property of the words before it, so that the
 * editor of a summary still knows it when they are pasted there.
 */
export function notedText(text: string): ReactNode {
  if (!MARKS.test(text)) return withWholeDates(text)
  const pieces = text.split(MARKS)
  return pieces.map((piece, at) => {
    if (at % 2) return piece === INTERNAL && <Internal key={piece + pieces[at - 1]} />
    const [text, mark] = [withWholeDates(piece), pieces[at + 1]]
    if (!mark) return text
    return (
      <span key={piece + mark} data-noted={mark}>
        {text}
      </span>
    )
  })
}

const DATE = /(\b\d{4}-\d{2}-\d{2}\b)/

/** Keeps dates such as 2026-11-09 in one line. */
function withWholeDates(text: string): ReactNode {
  if (!DATE.test(text)) return text
  return text.split(DATE).map((piece, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces have no key but their position
    <span key={at} className={at % 2 ? 'whitespace-nowrap' : undefined}>
      {piece}
    </span>
  ))
}

const TEXTS = {
  en: { internal: 'internal', why: 'Said while only colleagues were there. Other people don’t get it.' },
  zh: { internal: '内部', why: '只有同事在场时说的，不会发给其他人。' },
}

function Internal() {
  const { internal, why } = TEXTS[useLanguage()]
  return (
    <>
      {/* A copied chip would stand on a line of its own. */}
      <span aria-hidden className="text-[0px] leading-none">
        ({internal})
      </span>
      <Chip title={why} className="select-none">
        {internal}
      </Chip>
    </>
  )
}
