import { isTooLong } from '../../src/shared/model-failure.ts'
import { errMsg } from '../../src/shared/text.ts'
import { passagesFor } from '../../src/shared/words/passages.ts'

const FEWEST_CHARS = 4000

const PASSAGES =
  '[The meeting is too long to be read at once: these are the passages that the question seems to be about. When they do not hold the answer, say that it may have been said elsewhere in the meeting.]'

/**
 * Asks about what was said, given line by line. The model gets all of it; only when that is too long for it, the passages
 * that the question needs.
 */
export async function askInFull(
  question: string,
  lines: readonly string[],
  ask: (said: string) => Promise<string>,
): Promise<string> {
  const whole = lines.join('\n')
  let said = whole
  for (let room = whole.length / 2; ; room /= 2) {
    try {
      return await ask(said)
    } catch (error) {
      if (!isTooLong(errMsg(error)) || room < FEWEST_CHARS) throw error
      said = `${PASSAGES}\n${passagesFor(question, lines, room)}`
    }
  }
}
