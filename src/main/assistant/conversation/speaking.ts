// The language in which a turn speaks to the user. The model's answer and Ombrel's own texts around it go together:
// what is said about an answer must not be in a different language from the answer.

import { languageOfCode, type Texts, textIn } from '../../../shared/interface-language.ts'
import type { ReplyLang } from './reply-language.ts'

export interface Speaking {
  /** The language of the answer. */
  readonly language: ReplyLang
  /** Words one of Ombrel's own texts in this language, or in English if it has no such text. */
  say(texts: Texts): string
}

export function speaking(language: ReplyLang): Speaking {
  const own = languageOfCode(language)
  return { language, say: (texts) => textIn(own, texts) }
}
