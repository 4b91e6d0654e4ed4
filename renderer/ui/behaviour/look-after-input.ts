import { keepFocus } from './keep-focus.ts'

/** Begins to correct what browsers do with the keyboard's focus, double clicks and dropped files, for as long as the page lives. */
export function lookAfterInput(): void {
  keepFocus()
  ignoreStrayClicks()
  ignoreStrayDrops()
}

const CONTROLS = 'label, button, a, input, textarea, select, summary, [tabindex], li'

/**
 * Ignores the second click of a double click when another control is under the pointer by then, for instance the delete button of
 * the next row, or a button of the screen that has just opened. Likewise, a held Enter key presses only one button.
 */
function ignoreStrayClicks(): void {
  let pressed: Element | null = null
  const checkClick = (event: MouseEvent) => {
    const target = controlAt(event.target as Element)
    if (event.detail > 1 && target !== pressed) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    // A third click counts for the control that is there now.
    if (event.type === 'click') pressed = target
  }
  const ignoreRepeatedEnter = (event: KeyboardEvent) => {
    if (event.repeat && event.key === 'Enter' && (event.target as Element).matches('button, a'))
      event.preventDefault()
  }
  // Without "mousedown", the second click would take the focus from a field that the first one has opened.
  window.addEventListener('mousedown', checkClick, true)
  window.addEventListener('click', checkClick, true)
  window.addEventListener('keydown', ignoreRepeatedEnter, true)
}

/**
 * Returns the control at this place. For a label that is its field, because the browser sends a click on a label to the field
 * too.
 */
function controlAt(place: Element): Element {
  const control = place.closest(CONTROLS) ?? place
  return (control instanceof HTMLLabelElement && control.control) || control
}

/** Refuses files that are dropped where nothing takes them. The browser would open such a file in place of Ombrel. */
function ignoreStrayDrops(): void {
  const refuse = (event: DragEvent) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  }
  window.addEventListener('dragover', refuse)
  window.addEventListener('drop', refuse)
}
