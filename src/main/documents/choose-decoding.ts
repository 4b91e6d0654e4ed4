// Old text files don't say in which encoding they are, and a short one may make sense in several. Then the user
// chooses.

import { desktop } from '../../platform/desktop.ts'
import { textIn } from '../../shared/interface-language.ts'
import { excerpt, inOneLine } from '../../shared/text.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'

const MOST_CHOICES = 6
const BEFORE_CHARS = 12
const SAMPLE_CHARS = 32

/** Asks the user which of the possible texts of a file is right. Throws a sentence for the user if they choose none. */
export async function chooseDecoding(file: string, texts: string[]): Promise<string> {
  const shown = texts.slice(0, MOST_CHOICES)
  const language = resolveUiLanguage()
  const answer = await desktop.dialogs.ask({
    message: textIn(language, { en: 'Which of these reads right?', zh: '哪一行读起来是对的？' }),
    detail: textIn(language, {
      en: `“${file}” doesn't say how its letters are stored, and it has too few of them to tell.`,
      zh: `「${file}」没有注明文字编码，内容又太少，判断不出来。`,
    }),
    buttons: [...samplesOf(shown), textIn(language, { en: "Don't add it", zh: '不添加' })],
    defaultButton: 0,
    cancelButton: shown.length,
    kind: 'question',
  })
  const chosen = shown[answer]
  if (chosen === undefined) {
    throw new ErrorForUser({ en: `“${file}” was not added.`, zh: `没有添加「${file}」。` })
  }
  return chosen
}

/** Returns a short part of each text, around the place where the texts begin to differ. */
function samplesOf(texts: string[]): string[] {
  const [first = '', ...others] = texts
  let at = 0
  while (at < first.length && others.every((text) => text[at] === first[at])) at++
  const start = Math.max(0, at - BEFORE_CHARS)
  return texts.map((text) => inOneLine(excerpt(text, start, start + SAMPLE_CHARS)))
}
