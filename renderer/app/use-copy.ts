import { useEffect, useState } from 'react'
import { ombrel } from '../ombrel.ts'

/** What a button for copying says, before and after. */
export const COPY_TEXTS = {
  en: { copy: 'Copy', copied: 'Copied', notCopied: "Couldn't copy" },
  zh: { copy: '复制', copied: '已复制', notCopied: '没复制上' },
}

interface CopyOptions {
  /** How long the result is shown. */
  shownMs?: number
  onFailure?: () => void
}

/** Copies a text to the clipboard, and tells for a short time whether that has worked. */
export function useCopy(
  getText: () => string,
  { shownMs = 1600, onFailure }: CopyOptions = {},
): [isCopied: boolean, copy: () => void, hasFailed: boolean] {
  // Each copy sets a new object, so that the time starts again.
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
