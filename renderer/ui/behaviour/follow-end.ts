import { type RefObject, useLayoutEffect, useRef } from 'react'

interface FollowOptions {
  /** The view follows the end while it is at most this many pixels away from it. */
  within: number
  /** When this value changes, the view goes to the end, even if the user has scrolled up. */
  goal?: unknown
  /**
   * Finds the newest element that is read from its top. The view then stops there, even if the element is longer than the view.
   */
  latest?: () => Element | null
  /** How far from the end the view begins, in pixels; null for the end itself. */
  start?: number | null
}

interface Following {
  /** Call this before content is added at the beginning: the text that the user is reading then stays in its place. */
  keepPlace(): void
  /** Stops following the end until the user scrolls back to it. */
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
  const lastGoal = useRef(goal)
  // A layout effect runs before anything is painted. Otherwise the beginning of the content would be seen for a moment.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new goal goes to the end again
  useLayoutEffect(() => {
    const area = scroller.current!
    const endOf = () => area.scrollHeight - area.clientHeight
    isPinned.current = true
    // A message may have been sent before the view was in its place, for example by a button of another screen.
    if (goal !== lastGoal.current) fromBottom.current = null
    lastGoal.current = goal
    let lastEnd = 0
    const onScroll = () => {
      const end = endOf()
      // New lines and a smaller window also move the end away from the view. The user has scrolled only if the end stayed.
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
    // When the user opens something that is folded, they want to read it, so the view stays there.
    const onClick = ({ target }: Event) => {
      if ((target as Element).closest('[aria-expanded=false]')) isPinned.current = false
    }
    const resizes = new ResizeObserver(follow)
    resizes.observe(area)
    resizes.observe(content.current!)
    area.addEventListener('scroll', onScroll, { passive: true })
    area.addEventListener('click', onClick)
    return () => {
      resizes.disconnect()
      area.removeEventListener('scroll', onScroll)
      area.removeEventListener('click', onClick)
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

/**
 * Returns how far the view may scroll by itself: until the element is at its top. There is no limit once the user has read on.
 */
function stopOf(element: Element | null | undefined, area: HTMLElement): number {
  if (!element) return Number.POSITIVE_INFINITY
  const below = element.getBoundingClientRect().top - area.getBoundingClientRect().top - SPACE_ABOVE_PX
  return below < -1 ? Number.POSITIVE_INFINITY : area.scrollTop + below
}
