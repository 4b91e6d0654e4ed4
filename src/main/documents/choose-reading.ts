import { desktop } from '../../platform/desktop.ts'
import { excerpt, inOneLine } from '../../shared/text.ts'

const SHOWN = 6
const BEFORE_CHARS = 12
const SAMPLE_CHARS = 32

/** Lets the user say which of its possible texts a file holds: only who knows the words can tell. */
export async function chooseReading(file: string, readings: string[]): Promise<string> {
  const shown = readings.slice(0, SHOWN)
  const answer = await desktop.dialogs.ask({
    message: 'Which of these reads right?',
    detail: `“${file}” doesn't say how its letters are stored, and it has too few of them to tell.`,
    buttons: [...samplesOf(shown), "Don't add it"],
    defaultButton: 0,
    cancelButton: shown.length,
    kind: 'question',
  })
  const chosen = shown[answer]
  if (chosen === undefined) throw new Error(`“${file}” was not added.`)
  return chosen
}

/** Of each text the place at which it begins to differ from the others. */
function samplesOf(texts: string[]): string[] {
  const [first = '', ...others] = texts
  let at = 0
  while (at < first.length && others.every((text) => text[at] === first[at])) at++
  const start = Math.max(0, at - BEFORE_CHARS)
  return texts.map((text) => inOneLine(excerpt(text, start, start + SAMPLE_CHARS)))
}
