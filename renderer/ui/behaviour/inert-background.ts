import { useLayoutEffect } from 'react'

/**
 * Put this component into a menu that opens over the page. The library hides the page behind it from screen readers only; this
 * also keeps the focus out of the page's controls while the menu is open.
 */
export function InertBackground(): null {
  useLayoutEffect(() => {
    let hidden: HTMLElement[] = []
    // The library marks what it hides a moment later. Parts that announce news, such as toasts, are not marked.
    const timer = setTimeout(() => {
      hidden = [...document.querySelectorAll<HTMLElement>('[data-aria-hidden]:not([inert])')]
      for (const part of hidden) part.inert = true
    })
    // A layout effect ends early enough for an element of the page that takes the focus when the menu closes.
    return () => {
      clearTimeout(timer)
      for (const part of hidden) part.inert = false
    }
  }, [])
  return null
}
