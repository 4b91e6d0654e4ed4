/**
 * A key that an input method is at work with is nobody else's: its Enter takes a word and sends nothing, its Escape gives
 * up the word and not the note. Has to listen before anything else in the page does.
 */
export function leaveKeysToInputMethod(): void {
  const leave = (event: KeyboardEvent) => {
    // Safari ends the composition before it tells of the key that did, and marks that key by this code alone.
    if (event.isComposing || event.keyCode === 229) event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', leave, true)
}
