/** The stand-in can't translate. So it returns the notes as they are, and says so in their title, which the readers see first. */
export function keepNotes(instructions: string, given: string): Record<string, unknown> {
  const notes = JSON.parse(given) as Record<string, unknown>
  const mark = instructions.includes('into Simplified Chinese') ? '（未翻译）' : ' (not translated)'
  return { ...notes, title: `${notes.title}${mark}` }
}
