const CONTROLS = 'label, button, a, input, textarea, select, summary, [tabindex], li'

/**
 * The second click of a double click means what the first one pressed, and not what has come under the pointer since:
 * the next row's cross, the answer to a question, a text of the screen that has opened.
 */
export function ignoreStrayClicks(): void {
  let pressed: EventTarget | null = null
  const look = (event: MouseEvent) => {
    const target = (event.target as Element).closest(CONTROLS) ?? event.target
    if (event.detail > 1 && target !== pressed) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else pressed = target
  }
  window.addEventListener('click', look, true)
}
