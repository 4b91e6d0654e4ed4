import type { ReactNode } from 'react'
import { INTERNAL } from '../../src/shared/meetings/summary-anchors.ts'
import { Chip } from '../ui/chip.tsx'
import { useLanguage } from '../ui/language.ts'

const MARKS = /(\[@(?:notes|internal)\])/

/**
 * Hides the marks of what other people don't get, but so that they are copied together with the text. Wherever that is pasted, the
 * mark keeps it from them.
 */
export function notedText(text: string): ReactNode {
  if (!MARKS.test(text)) return text
  return text.split(MARKS).map((piece, at) =>
    at % 2 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces have no key but their position
      <Mark key={at} mark={piece} />
    ) : (
      piece
    ),
  )
}

const TEXTS = {
  en: { internal: 'internal', why: 'Said while only colleagues were there. Other people don’t get it.' },
  zh: { internal: '内部', why: '只有同事在场时说的，不会发给其他人。' },
}

function Mark({ mark }: { mark: string }) {
  const { internal, why } = TEXTS[useLanguage()]
  return (
    <>
      <span data-noted={mark} aria-hidden className="text-[0px] leading-none">
        {mark}
      </span>
      {mark === INTERNAL && (
        <Chip title={why} className="select-none">
          {internal}
        </Chip>
      )}
    </>
  )
}
