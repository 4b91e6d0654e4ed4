// When what has the keyboard's focus goes away, the focus goes to what has come in its place, or else to what stands
// beside it: the next row, the text whose editor has closed, the new screen. Whoever uses the pointer is left alone,
// because Space would then press a button far from their eyes.

import { TEXT_FIELD } from '../fields/text-field.ts'

const CONTROLS = 'a[href], button, input, select, textarea, summary, [tabindex]'

/** Where something stood: at which place in its parent, and so on outwards. */
type Path = { parent: Element; index: number }[]

let isByKey = false

/** For a new screen on which one goes on elsewhere than at its first control. */
export function takeFocus(element: HTMLElement): void {
  // A text that keys only scroll is safe from Space.
  const isSafe = isByKey || element.tabIndex < 0
  if (isSafe && isFocusLost()) element.focus({ preventScroll: true })
}

interface Holder {
  element: HTMLElement
  path: Path
  /** The page itself, or what lies over it. */
  layer: Element
}

/** Watches over the focus for the life of the page. */
export function keepFocus(): void {
  /** What had the focus last in the page and in each dialog over it, the latest at the end. */
  let holders: Holder[] = []

  function watchInput(event: Event) {
    const { target } = event
    const isInText = (target as Element).matches(TEXT_FIELD)
    // Whoever goes on writing would press with the next Space what has come in the place of the text.
    isByKey = event instanceof KeyboardEvent && !(isInText && isLetter(event))
    if (!isByKey || !isInText) return
    // Other keys may write as well, such as Enter.
    setTimeout(() => {
      isByKey &&= document.activeElement !== target
    })
  }

  function rememberHolder({ target }: Event) {
    const element = target as HTMLElement
    // A toast has the focus for a moment only, and a dialog itself when it has lost what had the focus in it.
    if (element.closest('[data-toast]') || element.matches('[role=dialog]')) return
    const path = pathOf(element)
    const layer = path.at(-1)?.parent ?? element
    holders = holders.filter((other) => other.layer.isConnected && other.layer !== layer)
    holders.push({ element, path, layer })
  }

  /** Whoever leaves what is still there, as with a press beside it, has put the focus away. */
  function forgetLeft({ target, relatedTarget }: FocusEvent) {
    const element = target as HTMLElement
    if (relatedTarget) return
    setTimeout(() => {
      if (!element.isConnected || element.matches(':disabled') || !isFocusLost()) return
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

  window.addEventListener('focusin', rememberHolder)
  window.addEventListener('focusout', forgetLeft)
  window.addEventListener('keydown', watchInput, true)
  window.addEventListener('pointerdown', watchInput, true)
  // The keys of an input method are told to nobody.
  window.addEventListener('compositionstart', watchInput, true)
  // A button that was disabled while something ran has lost the focus as well, and can take it again afterwards.
  new MutationObserver(() => {
    // Tab and the dialogs move the focus on by themselves, a moment later.
    if (isByKey && isFocusLost()) setTimeout(restore)
  }).observe(document.body, { subtree: true, childList: true, attributeFilter: ['disabled'] })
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
    // What is gone stood on the first level; on the others its surroundings are still there, and hold nothing.
    const after = children.slice(level === 0 ? index : index + 1)
    const before = children.slice(0, index).reverse()
    for (const child of [...after, ...before]) {
      const control = firstControl(child)
      if (control) return control
    }
  }
}

function firstControl(within: Element): HTMLElement | undefined {
  // A row that can have the focus is safer than the first of its buttons: the next Enter acts on nothing.
  if (within.matches('li[tabindex]')) return within as HTMLElement
  const controls = [...within.querySelectorAll<HTMLElement>(CONTROLS)]
  if (within.matches(CONTROLS)) controls.unshift(within as HTMLElement)
  return controls.find(canTakeFocus)
}

const canTakeFocus = (control: HTMLElement) =>
  control.tabIndex >= 0 && !control.matches(':disabled') && control.checkVisibility()
