/** One goes on writing at the end of the text, but the page stays where the reader was. */
export function writeOn(area: HTMLTextAreaElement): void {
  area.focus({ preventScroll: true })
  area.setSelectionRange(area.value.length, area.value.length)
}
