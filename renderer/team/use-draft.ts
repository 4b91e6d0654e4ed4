import { useState } from 'react'
import { rememberDrafts } from '../app/account-drafts.ts'

const drafts = rememberDrafts<Record<string, string>>('ombrel.team')

type Type = (text: string | ((now: string) => string)) => void

/** The text of a field, which is kept when its screen closes. It is forgotten when the user restores the original text. */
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
