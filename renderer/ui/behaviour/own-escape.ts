// Escape closes only the innermost thing that is open. A dialog hears of the key before the controls in it do, so a control says
// beforehand when Escape is its own. When it has acted, it also prevents the default, which tells those who hear of the key later.

/** Spread this on an element as long as Escape does something there, such as clearing a field or closing a question. */
export const OWN_ESCAPE = { 'data-own-escape': true }

/** For the `onEscapeKeyDown` of what can contain such controls. */
export function leaveOwnEscape(event: KeyboardEvent): void {
  if (event.target instanceof Element && event.target.closest('[data-own-escape]')) event.preventDefault()
}
