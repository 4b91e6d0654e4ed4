import { useLayoutEffect } from 'react'

/** Parts that are never read out by themselves. The library takes them for parts that announce news, which it doesn't hide. */
const SILENT_PARTS = '[aria-live=off]:not([role$=dialog] *)'

/**
 * Put this component into a menu that opens over the page. The library hides the page behind it from screen readers only; this
 * also keeps the focus out of the page's controls while the menu is open.
 */
export function InertBackground(): null {
  useInert(`[data-aria-hidden], ${SILENT_PARTS}`)
  return null
}

/** Put this component into a dialog, which keeps the focus by itself. It hides what the library leaves for screen readers. */
export function SilentBackground(): null {
  useInert(SILENT_PARTS)
  return null
}

function useInert(parts: string): void {
  useLayoutEffect(() => {
    let hidden: HTMLElement[] = []
    // The library marks what it hides a moment later. Parts that announce news, such as toasts, are not marked.
    const timer = setTimeout(() => {
      hidden = [...document.querySelectorAll<HTMLElement>(parts)].filter((part) => !part.inert)
      for (const part of hidden) part.inert = true
    })
    // A layout effect ends early enough for an element of the page that takes the focus when the menu closes.
    return () => {
      clearTimeout(timer)
      for (const part of hidden) part.inert = false
    }
  }, [parts])
}
