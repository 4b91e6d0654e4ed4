/** Calls `showQuestions` when the user presses Ctrl+J or ⌘J. Returns a function that stops listening. */
export function followAskKey(showQuestions: () => void): () => void {
  const press = (event: KeyboardEvent) => {
    if (!(event.metaKey || event.ctrlKey) || event.key.toLowerCase() !== 'j') return
    event.preventDefault()
    showQuestions()
  }
  window.addEventListener('keydown', press)
  return () => window.removeEventListener('keydown', press)
}
