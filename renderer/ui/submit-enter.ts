/** Whether this key sends what was typed: Enter, unless it ends a composition of an input method. */
export function isSubmitEnter(event: {
  key: string
  nativeEvent?: { isComposing: boolean }
  isComposing?: boolean
}): boolean {
  return event.key === 'Enter' && !(event.nativeEvent ?? event).isComposing
}
