import { useLayoutEffect, useRef, useState } from 'react'

const NOTES_PREVIEW_LINES = 5
const NOTES_PREVIEW_FALLBACK_MAX_HEIGHT = 122

/** How high a text is that shows its first lines only, and whether that cuts anything off. */
export function useCutHeight() {
  const content = useRef<HTMLDivElement>(null)
  const [cutHeight, setCutHeight] = useState(NOTES_PREVIEW_FALLBACK_MAX_HEIGHT)
  const [isCut, setCut] = useState(false)

  // Its size changes with the text, with the window, and when a picture has loaded.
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
