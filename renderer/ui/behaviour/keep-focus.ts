// When the element with the keyboard's focus disappears, the focus moves to the element in its place, or else to one beside it:
// the next row of a list, the text whose editor has closed, the new screen. This happens only while the user works with the
// keyboard. With the pointer, the user wouldn't expect a focused button somewhere, and Space would press it.

import { TEXT_FIELD } from './text-field.ts'

const CONTROLS = 'a[href], button, input, select, textarea, summary, [tabindex]'

const MODIFIERS = ['Control', 'Meta', 'Shift', 'Alt']

/** The place of an element: its index in its parent, the parent's index in the next one, and so on outwards. */
type Path = { parent: Element; index: number }[]

let isByKey = false

/**
 * Call this when a screen opens and the focus should not go to its first control, but to `element`. As the `ref` of a button, it does
 * so when the button appears.
 */
export function takeFocus(element: HTMLElement | null): void {
  if (!element) return
  // An element with a negative `tabIndex` is an area to read. Space only scrolls it, so it may have the focus in any case.
  const isSafe = isByKey || element.tabIndex < 0
  if (isSafe && isFocusLost()) element.focus({ preventScroll: true })
}

/**
 * As the `ref` of a field or a button, gives it the focus as soon as it appears. Only for what the user has just opened to type in it
 * or to answer it.
 */
export const focusAtOnce = (element: HTMLElement | null) => element?.focus()

/** An element that has or had the focus. */
interface Holder {
  element: HTMLElement
  path: Path
  /** The outermost element around it: the page itself or a dialog over it. */
  layer: Element
}

/** Begins to look after the focus, for as long as the page lives. */
export function keepFocus(): void {
  /** The last element with the focus in the page and in each dialog, the latest at the end. */
  let holders: Holder[] = []

  function watchInput(event: Event) {
    const { target } = event
    // Alone, such a key does nothing. What it does together with the next one counts.
    if (event instanceof KeyboardEvent && MODIFIERS.includes(event.key)) return
    const isInText = (target as Element).matches(TEXT_FIELD)
    // A letter typed into a field doesn't count. If the field went away, the next Space would press a button in its place.
    isByKey = event instanceof KeyboardEvent && !(isInText && isLetter(event))
    if (!isByKey || !isInText) return
    // Enter that submits a form writes nothing. The field may go away only once the form is saved.
    const isLine = (target as Element).matches('input')
    // Other keys may write too. They count only if the field has lost the focus by them.
    setTimeout(() => {
      const { key, ctrlKey, metaKey, defaultPrevented } = event as KeyboardEvent
      const isSubmit = key === 'Enter' && (isLine || ctrlKey || metaKey || defaultPrevented)
      isByKey &&= isSubmit || document.activeElement !== target
    })
  }

  function rememberHolder(element: HTMLElement) {
    // A toast soon goes away again. A dialog gets the focus itself only when the focused element in it has disappeared.
    if (element.closest('[data-toast]') || element.matches('[role=dialog]')) return
    const path = pathOf(element)
    const layer = path.at(-1)?.parent ?? element
    holders = holders.filter((other) => other.layer.isConnected && other.layer !== layer)
    holders.push({ element, path, layer })
  }

  /** When the user leaves an element that is still there, for instance by a click beside it, the focus must not return to it. */
  function forgetLeft({ target, relatedTarget }: FocusEvent) {
    const element = target as HTMLElement
    if (relatedTarget) return
    setTimeout(() => {
      if (!element.isConnected || !isFocusLost()) return
      holders = holders.filter((other) => other.element !== element)
    })
  }

  function restore() {
    if (!isByKey || !isFocusLost()) return
    const dialog = document.activeElement?.closest('[role=dialog]')
    const last = holders.findLast(({ layer }) => layer.isConnected && (!dialog || layer.contains(dialog)))
    const successor = last?.element.isConnected ? last.element : last && successorOf(last.path)
    successor?.focus({ preventScroll: true })
  }

  if (document.activeElement instanceof HTMLElement) rememberHolder(document.activeElement)
  window.addEventListener('focusin', ({ target }) => rememberHolder(target as HTMLElement))
  window.addEventListener('focusout', forgetLeft)
  // What the user has begun in another window may have changed the page meanwhile.
  window.addEventListener('focus', () => setTimeout(restore))
  window.addEventListener('keydown', watchInput, true)
  window.addEventListener('pointerdown', watchInput, true)
  // The page doesn't see the keys of an input method, but it sees that a word is begun.
  window.addEventListener('compositionstart', watchInput, true)
  new MutationObserver(() => {
    // Wait a moment, because Tab and the dialogs move the focus by themselves.
    if (isByKey && isFocusLost()) setTimeout(restore)
  }).observe(document.body, { subtree: true, childList: true })
}

const isLetter = ({ key, ctrlKey, metaKey }: KeyboardEvent) => key.length === 1 && !ctrlKey && !metaKey

function isFocusLost(): boolean {
  const { activeElement, body } = document
  return document.hasFocus() && (activeElement === body || activeElement?.matches('[role=dialog]') === true)
}

function pathOf(element: Element): Path {
  const path: Path = []
  let child = element
  for (let parent = child.parentElement; parent && parent !== document.body; parent = child.parentElement) {
    path.push({ parent, index: [...parent.children].indexOf(child) })
    child = parent
  }
  return path
}

function successorOf(path: Path): HTMLElement | undefined {
  const left = path.filter(({ parent }) => parent.isConnected)
  for (const [level, { parent, index }] of left.entries()) {
    const children = [...parent.children]
    // On the first level, another element may now stand at the index. On the outer ones that is still the same element, which has
    // been searched already.
    const after = children.slice(level === 0 ? index : index + 1)
    const before = children.slice(0, index).reverse()
    for (const child of [...after, ...before]) {
      const control = firstControl(child)
      if (control) return control
    }
  }
}

function firstControl(within: Element): HTMLElement | undefined {
  const controls = [...within.querySelectorAll<HTMLElement>(CONTROLS)]
  if (within.matches(CONTROLS)) controls.unshift(within as HTMLElement)
  const control = controls.find(canTakeFocus)
  // If the row of a list itself can have the focus, it is safer than its first button, which the next Enter would press.
  const row = control?.closest<HTMLElement>('li[tabindex]')
  return row && within.contains(row) ? row : control
}

const canTakeFocus = (control: HTMLElement) =>
  control.tabIndex >= 0 &&
  !control.matches(':disabled') &&
  !isPassedOver(control) &&
  control.checkVisibility()

/** Of several choices, Tab only reaches the one that is made. */
const isPassedOver = (control: HTMLElement) =>
  control.matches('[type=radio]:not(:checked)') &&
  Boolean(control.closest('[role=radiogroup]')?.querySelector(':checked'))
