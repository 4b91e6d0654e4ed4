import { useEffect, useState } from 'react'
import { ombrel } from '../ombrel.ts'

interface CopyOptions {
  /** How long it is told that the text was copied. */
  shownMs?: number
  /** Without it a button simply doesn't say that it copied. */
  onFailure?: () => void
}

/** Puts a text on the clipboard, and tells for a moment that it is there. */
export function useCopy(
  getText: () => string,
  { shownMs = 1600, onFailure }: CopyOptions = {},
): [isCopied: boolean, copy: () => void] {
  // A number, so that each new copy is told for the whole time.
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (!copies) return
    const timer = setTimeout(() => setCopies(0), shownMs)
    return () => clearTimeout(timer)
  }, [copies, shownMs])
  const copy = () =>
    void ombrel.clipboard.write(getText()).then(
      () => setCopies((before) => before + 1),
      () => onFailure?.(),
    )
  return [copies > 0, copy]
}
