import { useEffect, useState } from 'react'
import { ombrel } from '../ombrel.ts'

interface CopyOptions {
  /** How long it is told. */
  shownMs?: number
  /** Without it a button simply doesn't say that it copied. */
  onFailure?: () => void
}

/** Puts a text on the clipboard, and tells for a moment whether it is there. */
export function useCopy(
  getText: () => string,
  { shownMs = 1600, onFailure }: CopyOptions = {},
): [isCopied: boolean, copy: () => void, hasFailed: boolean] {
  // A new record for each copy, so that it is told for the whole time.
  const [last, setLast] = useState<{ isCopied: boolean } | null>(null)
  useEffect(() => {
    if (!last) return
    const timer = setTimeout(() => setLast(null), shownMs)
    return () => clearTimeout(timer)
  }, [last, shownMs])

  async function copy() {
    const isCopied = await ombrel.clipboard.write(getText()).then(
      () => true,
      () => false,
    )
    setLast({ isCopied })
    if (!isCopied) onFailure?.()
  }
  return [last?.isCopied === true, () => void copy(), last?.isCopied === false]
}
