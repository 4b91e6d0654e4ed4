/**
 * While the user writes with an input method, for instance Chinese, its keys belong to it alone: Enter accepts the word and must
 * not send the message, Escape drops the word and must not close the editor. Call this before anything else in the page listens
 * for keys.
 */
export function leaveKeysToInputMethod(): void {
  const hideFromPage = (event: KeyboardEvent) => {
    // Safari sends the key that accepts the word only after the composition has ended. Such a key has the code 229.
    if (event.isComposing || event.keyCode === 229) event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', hideFromPage, true)
}
