/** Ctrl+J and ⌘J lead to the questions about the meeting that is shown; answers the function that ends it. */
export function followAskKey(lead: () => void): () => void {
  const press = (event: KeyboardEvent) => {
    if (!(event.metaKey || event.ctrlKey) || event.key.toLowerCase() !== 'j') return
    event.preventDefault()
    lead()
  }
  window.addEventListener('keydown', press)
  return () => window.removeEventListener('keydown', press)
}
