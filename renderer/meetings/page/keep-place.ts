import { TEXT_FIELD } from '../../ui/fields/text-field.ts'

/**
 * Better minutes can come in above somebody who is writing. The browser keeps the text in its place then, except while
 * the page stands at its very top. Answers the function that ends it.
 */
export function keepPlace(scroller: HTMLElement): () => void {
  let editor: Element | null = null
  let placeInPage = 0

  function look() {
    const written = document.activeElement?.closest(TEXT_FIELD) ?? null
    const place = (written?.getBoundingClientRect().top ?? 0) + scroller.scrollTop
    if (written === editor && scroller.scrollTop === 0) scroller.scrollTop = place - placeInPage
    editor = written
    placeInPage = place
  }

  const resizes = new ResizeObserver(look)
  resizes.observe(scroller.firstElementChild!)
  scroller.addEventListener('focusin', look)
  return () => {
    resizes.disconnect()
    scroller.removeEventListener('focusin', look)
  }
}
