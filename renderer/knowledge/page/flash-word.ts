const SHOWN_MS = 1600

/** Scrolls to the first place with the word, and marks the word for a moment. Returns false if the text doesn't contain it. */
export function flashWord(text: HTMLElement, word: string): boolean {
  const sought = word.toLowerCase()
  const runs = document.createTreeWalker(text, NodeFilter.SHOW_TEXT)
  for (let run = runs.nextNode(); run; run = runs.nextNode()) {
    const { data, length, parentElement } = run as Text
    const at = data.toLowerCase().indexOf(sought)
    if (at < 0) continue
    parentElement!.scrollIntoView({ block: 'center' })
    const place = new Range()
    place.setStart(run, Math.min(at, length))
    place.setEnd(run, Math.min(at + word.length, length))
    const mark = new Highlight(place)
    CSS.highlights.set('located', mark)
    setTimeout(() => CSS.highlights.get('located') === mark && CSS.highlights.delete('located'), SHOWN_MS)
    return true
  }
  return false
}
