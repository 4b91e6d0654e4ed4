/** Puts the caret into a field, at the end of its text unless a place is given, without scrolling the page. */
export function putCaret(area: HTMLTextAreaElement, place = area.value.length): void {
  area.focus({ preventScroll: true })
  area.setSelectionRange(place, place)
}
