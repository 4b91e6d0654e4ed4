// A text area whose text others may change while somebody types in it. Left to itself, it would put the caret at the end then,
// and the rest of the sentence with it.

import { type ChangeEvent, useLayoutEffect, useRef } from 'react'
import { mergeTexts } from '../../../src/shared/words/merge-texts.ts'

/** The properties of the text area that make it show `text`. */
export function useSharedText(text: string, onType: (text: string) => void) {
  const ref = useRef<HTMLTextAreaElement>(null)
  const shown = useRef('')
  const isComposing = useRef(false)

  const show = () => {
    const area = ref.current!
    // A Chinese word that is being put together would be broken off.
    if (isComposing.current || area.value === text) return
    const { value, selectionStart, selectionEnd } = area
    area.value = text
    shown.current = text
    area.setSelectionRange(placeIn(text, value, selectionStart), placeIn(text, value, selectionEnd))
  }
  useLayoutEffect(show)

  return {
    ref,
    onChange({ target: { value } }: ChangeEvent<HTMLTextAreaElement>) {
      const before = shown.current
      shown.current = value
      onType(before === text ? value : mergeTexts(before, value, text))
    },
    onCompositionStart() {
      isComposing.current = true
    },
    onCompositionEnd() {
      isComposing.current = false
      show()
    },
  }
}

/** Where a place of the text before is in the new one: between the same words. */
export function placeIn(text: string, before: string, place: number): number {
  const [above, below] = [before.slice(0, place), before.slice(place)]
  if (text.startsWith(above)) return place
  if (text.endsWith(below)) return text.length - below.length
  // Others wrote above and below.
  const lineStart = above.lastIndexOf('\n') + 1
  const [line = ''] = before.slice(lineStart).split('\n')
  const start = `\n${text}\n`.indexOf(`\n${line}\n`)
  return start < 0 ? Math.min(place, text.length) : start + place - lineStart
}
