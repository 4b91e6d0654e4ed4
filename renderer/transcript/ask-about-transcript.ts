import type { Texts } from '../../src/shared/interface-language.ts'
import { withUsualMarks } from '../../src/shared/meetings/loose-marks.ts'
import { isTooLong } from '../../src/shared/model-failure.ts'
import { passagesFor } from '../../src/shared/words/passages.ts'

/** Shown when the model has returned an empty text. */
export const NO_ANSWER: Texts = { en: '(no answer)', zh: '（没有回答）' }

const FEWEST_PASSAGE_CHARS = 4000

const ONLY_PASSAGES =
  '[The meeting is too long to be read at once: these are the passages that the question seems to be about. When they do not hold the answer, say that it may have been said elsewhere in the meeting.]'

/**
 * Asks a model about a transcript, of which `lines` are the lines. The model gets the whole transcript. If it refuses that as too
 * long, it gets only the passages that belong to the question, and half as much after each further refusal.
 */
export async function askAboutTranscript(
  question: string,
  lines: readonly string[],
  ask: (transcript: string) => Promise<string>,
): Promise<string> {
  const whole = lines.join('\n')
  let transcript = whole
  for (let maxChars = whole.length / 2; ; maxChars /= 2) {
    try {
      return withUsualMarks(await ask(transcript))
    } catch (error) {
      if (!isTooLong(error) || maxChars < FEWEST_PASSAGE_CHARS) throw error
      transcript = `${ONLY_PASSAGES}\n${passagesFor(question, lines, maxChars)}`
    }
  }
}
