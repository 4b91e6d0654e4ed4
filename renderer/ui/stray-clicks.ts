const CONTROLS = 'label, button, a, input, textarea, select, summary, [tabindex], li'

/**
 * The second click of a double click means what the first one pressed, and not what has come under the pointer since:
 * the next row's cross, the answer to a question, a text of the screen that has opened. In the same way Enter presses
 * one button only, however long it is held.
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
  const holdBack = (event: KeyboardEvent) => {
    if (event.repeat && event.key === 'Enter' && (event.target as Element).matches('button, a'))
      event.preventDefault()
  }
  window.addEventListener('click', look, true)
  window.addEventListener('keydown', holdBack, true)
}
