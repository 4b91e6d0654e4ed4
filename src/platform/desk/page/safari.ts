// The pages of the windows are written for Chromium, which Electron contains. This makes up for what Safari lacks or does otherwise.

window.requestIdleCallback ??= (act) => setTimeout(act)
window.cancelIdleCallback ??= clearTimeout
// Only versions before 18 lack this one.
URL.parse ??= (address, base) => (URL.canParse(address, base) ? new URL(address, base) : null)

// On a Mac, a clicked button gets the focus only if it has a tabindex. Without the focus, a click on "Cancel" would count as one
// beside the field, whose text is then stored.
window.addEventListener(
  'mousedown',
  ({ target }) => {
    const control = (target as Element).closest<HTMLElement>('button, a[href], summary, input')
    if (!control || control.hasAttribute('tabindex')) return
    control.tabIndex = 0
    // Otherwise, Tab would from now on also stop at this button, but not at those beside it.
    setTimeout(() => control.removeAttribute('tabindex'))
  },
  true,
)

// Before version 26.2, a field doesn't grow with its text.
if (!CSS.supports('field-sizing', 'content')) {
  // The field is emptied when a message is sent, and only the key is heard then.
  for (const type of ['focusin', 'input', 'keyup'])
    window.addEventListener(type, ({ target }) => grow(target))
}

function grow(field: EventTarget | null): void {
  if (!(field instanceof HTMLTextAreaElement) || !field.matches('.field-sizing-content')) return
  const { scrollHeight, clientHeight, offsetHeight } = field
  if (!field.value) field.style.height = ''
  else if (scrollHeight > clientHeight) field.style.height = `${scrollHeight + offsetHeight - clientHeight}px`
}
