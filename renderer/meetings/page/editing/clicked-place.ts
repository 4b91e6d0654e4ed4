// A text turns into its editor when it is clicked, and the caret belongs where the click was. The two differ in their marks
// and blanks, so what counts is which letters stand before it.

let readBefore: string | null = null

/** Remembers what the reader had before the click. */
export function rememberClick(text: Element): void {
  const selection = getSelection()
  readBefore = null
  if (!selection?.anchorNode || !text.contains(selection.anchorNode)) return
  const range = document.createRange()
  range.setStart(text, 0)
  range.setEnd(selection.anchorNode, selection.anchorOffset)
  readBefore = range.toString()
}

/** The place in the text of the editor; its end when no click opened it. */
export function takeClickedPlace(text: string): number {
  const place = readBefore === null ? text.length : placeAfter(text, readBefore)
  readBefore = null
  return place
}

/** Marks and addresses of links are shorter; a letter further away is another one. */
const MOST_BETWEEN = 200

function placeAfter(text: string, before: string): number {
  let place = 0
  for (const letter of before.replace(/\s/g, '')) {
    const found = text.slice(place, place + MOST_BETWEEN).indexOf(letter)
    if (found >= 0) place += found + letter.length
  }
  return place
}
