import { type RefObject, useLayoutEffect, useRef } from 'react'

interface FollowOptions {
  /** As near to the end as this, in pixels, the view goes on following it. */
  within: number
  /** A new value leads to the end in any case. */
  goal?: unknown
  /** Finds what is read from its beginning, however long it is: the view stops there. */
  latest?: () => Element | null
  /** Where to begin, in pixels from the bottom, when that isn't the end. */
  start?: number | null
}

interface Following {
  /** To be called before something comes in at the beginning: what one is reading then stays where it is. */
  keepPlace(): void
  /** Leaves the end until the user comes back to it: another place is wanted. */
  leaveEnd(): void
}

/** Keeps the end in view while the content grows, unless the user has scrolled up. */
export function useFollowEnd(
  scroller: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  { within, goal, latest, start = null }: FollowOptions,
): Following {
  const fromBottom = useRef(start)
  const isPinned = useRef(true)
  // Before anything is painted: the beginning of it all would flash up.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new goal starts afresh
  useLayoutEffect(() => {
    const area = scroller.current!
    const endOf = () => area.scrollHeight - area.clientHeight
    isPinned.current = true
    let lastEnd = 0
    const look = () => {
      const end = endOf()
      // New lines and a smaller window move the end away from under the view: then it wasn't the user who scrolled.
      if (Math.min(end, lastEnd) - area.scrollTop < within) isPinned.current = true
      else if (end === lastEnd) isPinned.current = false
      lastEnd = end
    }
    const follow = () => {
      lastEnd = endOf()
      if (fromBottom.current !== null) area.scrollTop = area.scrollHeight - fromBottom.current
      else if (isPinned.current) area.scrollTop = Math.min(lastEnd, stopOf(latest?.(), area))
      fromBottom.current = null
    }
    // Whoever opens something goes on reading there.
    const stay = ({ target }: Event) => {
      if ((target as Element).closest('[aria-expanded=false]')) isPinned.current = false
    }
    const resizes = new ResizeObserver(follow)
    resizes.observe(area)
    resizes.observe(content.current!)
    area.addEventListener('scroll', look, { passive: true })
    area.addEventListener('click', stay)
    return () => {
      resizes.disconnect()
      area.removeEventListener('scroll', look)
      area.removeEventListener('click', stay)
    }
  }, [scroller, content, within, goal])

  return {
    keepPlace() {
      const { scrollHeight, scrollTop } = scroller.current!
      fromBottom.current = scrollHeight - scrollTop
    },
    leaveEnd() {
      isPinned.current = false
    },
  }
}

const SPACE_ABOVE_PX = 16

/** How far down the view goes by itself: until the element begins at its top, unless one has read on from there. */
function stopOf(element: Element | null | undefined, area: HTMLElement): number {
  if (!element) return Number.POSITIVE_INFINITY
  const below = element.getBoundingClientRect().top - area.getBoundingClientRect().top - SPACE_ABOVE_PX
  return below < -1 ? Number.POSITIVE_INFINITY : area.scrollTop + below
}
