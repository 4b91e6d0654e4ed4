// Finds the days of which people speak in the languages that `readTimes` doesn't know.

import { daysToComeIn } from '../dates/calendar-words.ts'
import { LANGS } from '../languages.ts'
import { WORD_CHARACTER } from './word-edges.ts'

/** Is made when it is first needed, since the names of so many languages take longer to load than all other code here. */
let otherDays: RegExp | undefined

/**
 * Whether a line names a day to come in another language than English and Chinese, such as "morgen" or "la semaine prochaine".
 * Only a model can tell more about such a line.
 */
export function namesDayInOtherLanguage(line: string): boolean {
  otherDays ??= new RegExp(`(?<!${WORD_CHARACTER})(?:${daysToCome().join('|')})(?!${WORD_CHARACTER})`, 'iv')
  return otherDays.test(line)
}

function daysToCome(): string[] {
  return LANGS.filter((code) => !['en', 'zh', 'yue'].includes(code)).flatMap(daysToComeIn)
}
