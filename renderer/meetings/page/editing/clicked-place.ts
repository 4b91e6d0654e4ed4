// When the user clicks a text and its editor opens, this puts the cursor where the click was. The text in the editor has other
// marks and spaces than the one that was clicked, so the place is found by the letters before it.

/** The text before the place that was clicked. */
let clickedAfter: string | null = null

/** Remembers the place in `text` that was clicked. */
export function rememberClick(text: Element): void {
  const selection = getSelection()
  clickedAfter = null
  if (!selection?.anchorNode || !text.contains(selection.anchorNode)) return
  const range = document.createRange()
  range.setStart(text, 0)
  range.setEnd(selection.anchorNode, selection.anchorOffset)
  clickedAfter = range.toString()
}

/** Returns the clicked place in the text of the editor; the end of the text if the editor wasn't opened by a click. */
export function takeClickedPlace(text: string): number {
  const place = clickedAfter === null ? text.length : placeAfter(text, clickedAfter)
  clickedAfter = null
  return place
}

/** Two neighbouring letters of the clicked text can be this far apart in the editor, with the address of a link between them. */
const MOST_BETWEEN = 200

function placeAfter(text: string, before: string): number {
  let place = 0
  for (const letter of before.replace(/\s/g, '')) {
    const found = text.slice(place, place + MOST_BETWEEN).indexOf(letter)
    if (found >= 0) place += found + letter.length
  }
  return place
}
