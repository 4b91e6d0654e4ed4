import { useState } from 'react'
import { rememberDrafts } from '../app/account-drafts.ts'

const drafts = rememberDrafts<Record<string, string>>('ombrel.team')

type Type = (text: string | ((now: string) => string)) => void

/** A text that outlives its screen, until it is again what stood there first. */
export function useDraft(name: string, original = ''): [text: string, type: Type] {
  const typedNow = () => drafts.unsaved()[name]
  const [typed, setTyped] = useState(typedNow)

  const type: Type = (change) => {
    const text = typeof change === 'string' ? change : change(typedNow() ?? original)
    const isOriginal = text === original
    setTyped(isOriginal ? undefined : text)
    if (isOriginal) drafts.forget([name])
    else drafts.keep({ [name]: text })
  }
  return [typed ?? original, type]
}
