const CONTROLS = 'label, button, a, input, textarea, select, summary, [tabindex], li'

/**
 * The second click of a double click means what the first one pressed, and not what has come under the pointer since:
 * the next row's cross, the answer to a question, a text of the screen that has opened. In the same way Enter presses
 * one button only, however long it is held.
 */
export function ignoreStrayClicks(): void {
  let pressed: Element | null = null
  const look = (event: MouseEvent) => {
    const target = controlAt(event.target as Element)
    if (event.detail > 1 && target !== pressed) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    // Whoever presses a third time means what is there now.
    if (event.type === 'click') pressed = target
  }
  const holdBack = (event: KeyboardEvent) => {
    if (event.repeat && event.key === 'Enter' && (event.target as Element).matches('button, a'))
      event.preventDefault()
  }
  // The press would take the focus from the field that the first click has opened.
  window.addEventListener('mousedown', look, true)
  window.addEventListener('click', look, true)
  window.addEventListener('keydown', holdBack, true)
}

/** A click on a label comes once more, from the field that it belongs to. */
function controlAt(place: Element): Element {
  const control = place.closest(CONTROLS) ?? place
  return (control instanceof HTMLLabelElement && control.control) || control
}
