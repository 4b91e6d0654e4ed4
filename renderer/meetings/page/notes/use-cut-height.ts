import { useLayoutEffect, useRef, useState } from 'react'

const NOTES_PREVIEW_LINES = 5
const NOTES_PREVIEW_FALLBACK_MAX_HEIGHT = 122

/** Measures how high the first lines of a text are, and whether the text is longer than that. */
export function useCutHeight() {
  const content = useRef<HTMLDivElement>(null)
  const [cutHeight, setCutHeight] = useState(NOTES_PREVIEW_FALLBACK_MAX_HEIGHT)
  const [isCut, setCut] = useState(false)

  // The height of the text changes with its words, with the window, and when a picture has loaded.
  useLayoutEffect(() => {
    const element = content.current!
    const measure = () => {
      const style = getComputedStyle(element)
      const fontSize = Number.parseFloat(style.fontSize) || 15
      const lineHeight = Number.parseFloat(style.lineHeight) || fontSize * 1.625
      const height = Math.ceil(lineHeight * NOTES_PREVIEW_LINES)
      setCutHeight(height)
      setCut(element.scrollHeight > height + 1)
    }
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [])

  return { content, cutHeight, isCut }
}
