import { TEXT_FIELD } from '../../ui/behaviour/text-field.ts'

/**
 * Keeps the field in which the user is writing at its place on the screen when a longer summary appears above it. Browsers do
 * this by themselves, except while the page is scrolled to its very top. Returns the function that ends this.
 */
export function keepPlace(scroller: HTMLElement): () => void {
  let editor: Element | null = null
  let placeInPage = 0

  function follow() {
    const field = document.activeElement?.closest(TEXT_FIELD) ?? null
    const place = (field?.getBoundingClientRect().top ?? 0) + scroller.scrollTop
    if (field === editor && scroller.scrollTop === 0) scroller.scrollTop = place - placeInPage
    editor = field
    placeInPage = place
  }

  const resizes = new ResizeObserver(follow)
  resizes.observe(scroller.firstElementChild!)
  scroller.addEventListener('focusin', follow)
  return () => {
    resizes.disconnect()
    scroller.removeEventListener('focusin', follow)
  }
}
