// For a text area whose text may be changed elsewhere, for instance in another window, while the user types in it. The browser
// would move the caret to the end at each such change; here it stays where the user is typing.

import { type ChangeEvent, useLayoutEffect, useRef } from 'react'
import { mergeTexts } from '../../../src/shared/words/merge-texts.ts'

/** Returns the properties for a text area that shows `text`. */
export function useSharedText(text: string, onType: (text: string) => void) {
  const ref = useRef<HTMLTextAreaElement>(null)
  const shown = useRef('')
  const isComposing = useRef(false)

  const show = () => {
    const area = ref.current!
    // A new value would interrupt an input method, for instance in the middle of a Chinese word.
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

/** Returns where the caret belongs in the new text, when it was at `place` in the text before. */
export function placeIn(text: string, before: string, place: number): number {
  const [above, below] = [before.slice(0, place), before.slice(place)]
  if (text.startsWith(above)) return place
  if (text.endsWith(below)) return text.length - below.length
  // The text has changed both above and below, so look for the line with the caret.
  const lineStart = above.lastIndexOf('\n') + 1
  const [line = ''] = before.slice(lineStart).split('\n')
  const start = `\n${text}\n`.indexOf(`\n${line}\n`)
  return start < 0 ? Math.min(place, text.length) : start + place - lineStart
}
