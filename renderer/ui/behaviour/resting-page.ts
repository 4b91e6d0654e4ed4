import { useLayoutEffect } from 'react'

/**
 * Stands in what lies over the page. The library hides the page from screen readers meanwhile; its controls then have to
 * be out of reach as well.
 */
export function RestingPage(): null {
  useLayoutEffect(() => {
    let resting: HTMLElement[] = []
    // The library marks what it hides a moment later, and leaves out what tells of news.
    const timer = setTimeout(() => {
      resting = [...document.querySelectorAll<HTMLElement>('[data-aria-hidden]:not([inert])')]
      for (const part of resting) part.inert = true
    })
    // Before anything that opens in its place asks for the focus.
    return () => {
      clearTimeout(timer)
      for (const part of resting) part.inert = false
    }
  }, [])
  return null
}
