// Decides in which language the summary is written: the one that the user has chosen, or else the one that was mostly
// spoken.

import { resolveUiLanguage } from '../../foundation/settings.ts'
import { dominantLanguage } from '../../gateway/dominant-language.ts'
import { parseSummaryLanguage, summaryLanguagePrompt } from './summary-language.ts'

/**
 * Returns the part of the prompt about the language. `chosen` is the user's choice as it is stored, and `recorded` the
 * language that the recording was set to.
 */
export function languageDecision(transcript: string, chosen: unknown, recorded?: string): string {
  const choice = summaryLanguagePrompt(parseSummaryLanguage(chosen))
  if (choice) return choice

  const { dominant, enShare } = dominantLanguage(transcript)
  if (dominant === 'en' || dominant === 'zh') {
    const counted = `${Math.round(enShare * 100)}% English, ${Math.round((1 - enShare) * 100)}% Chinese`
    const language = dominant === 'en' ? 'ENGLISH' : 'CHINESE'
    return `\n\nLANGUAGE DECISION (counted from the transcript: ${counted}): write the summary in ${language}. This settles the PRIMARY-language rule. Names, terms or a few lines in the other language are no reason to switch: they stay as spoken.`
  }
  const usual = recorded && recorded !== 'mixed' ? recorded : resolveUiLanguage()
  return `\n\nTIEBREAKER: only when the dominant language is truly ambiguous (a roughly balanced bilingual meeting), write the summary in "${usual}", so that it stays the same each time the minutes are written. Never use this against a clearly dominant language.`
}
