import { type RefObject, useEffect } from 'react'

/**
 * Keeps the end in view while the content grows, unless the user has scrolled up by more than `within` pixels. A new value
 * of `goal` leads to the end in any case.
 */
export function useFollowEnd(
  scroller: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  { within, goal }: { within: number; goal?: unknown },
) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the goal's changing counts
  useEffect(() => {
    const area = scroller.current!
    const endOf = () => area.scrollHeight - area.clientHeight
    let isPinned = true
    let lastEnd = 0
    const look = () => {
      const end = endOf()
      // New lines and a smaller window move the end away from under the view: then it wasn't the user who scrolled.
      if (Math.min(end, lastEnd) - area.scrollTop < within) isPinned = true
      else if (end === lastEnd) isPinned = false
      lastEnd = end
    }
    const follow = () => {
      if (isPinned) area.scrollTop = area.scrollHeight
      lastEnd = endOf()
    }
    const resizes = new ResizeObserver(follow)
    resizes.observe(area)
    resizes.observe(content.current!)
    area.addEventListener('scroll', look, { passive: true })
    return () => {
      resizes.disconnect()
      area.removeEventListener('scroll', look)
    }
  }, [scroller, content, within, goal])
}
