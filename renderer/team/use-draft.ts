import { useState } from 'react'
import { rememberDrafts } from '../app/account-drafts.ts'

const drafts = rememberDrafts<Record<string, string>>('ombrel.team')

/** A text that outlives its screen, until it is again what stood there first. */
export function useDraft(name: string, original = ''): [text: string, type: (text: string) => void] {
  const [typed, setTyped] = useState(() => drafts.unsaved()[name] ?? null)

  function type(text: string) {
    const isOriginal = text === original
    setTyped(isOriginal ? null : text)
    if (isOriginal) drafts.forget([name])
    else drafts.keep({ [name]: text })
  }
  return [typed ?? original, type]
}
