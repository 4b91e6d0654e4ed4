/** One goes on writing at a place of the text, or at its end, but the page stays where the reader was. */
export function writeOn(area: HTMLTextAreaElement, place = area.value.length): void {
  area.focus({ preventScroll: true })
  area.setSelectionRange(place, place)
}
