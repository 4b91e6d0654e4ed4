// Writes the parts of the prompt about languages: in which one the summary is written, which is the user's choice or what
// was mostly spoken, and which ones were spoken.

import { baseLanguage, englishName } from '../../../shared/languages.ts'
import { list, onlyText } from '../../../shared/untrusted.ts'
import { dominantLanguage } from '../../../shared/words/dominant-language.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'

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

type SummaryLanguageChoice =
  | { kind: 'meeting' }
  | { kind: 'one'; code: string }
  /** Two languages: the text in `a`, with its translation into `b` below. */
  | { kind: 'both'; a: string; b: string }

/**
 * Reads the user's choice as a meeting stores it: "" for the language that was spoken, one code, or two codes joined by
 * "+".
 */
function parseSummaryLanguage(stored: unknown): SummaryLanguageChoice {
  const [a, b, ...more] = (onlyText(stored) ?? '').split('+').filter((code) => code)
  if (a && !b) return { kind: 'one', code: a }
  if (a && b && a !== b && more.length === 0) return { kind: 'both', a, b }
  return { kind: 'meeting' }
}

const DECISION = "\n\nLANGUAGE DECISION (the user's choice — it overrides the PRIMARY-language rule): "

/**
 * Returns the part of the prompt that sets the language, or null when the summary follows the language of the meeting.
 */
function summaryLanguagePrompt(choice: SummaryLanguageChoice): string | null {
  if (choice.kind === 'meeting') return null
  if (choice.kind === 'one') {
    return `${DECISION}write everything in ${englishName(choice.code)}: the title, the summary (headings, the quick recap, every bullet) and every string in action_items, waiting_on, follow_ups and remember. Keep people's names exactly as spoken, and product names, technical terms and numbers in their original form.`
  }
  const first = englishName(choice.a)
  const second = englishName(choice.b)
  return `${DECISION}the minutes are BILINGUAL, ${first} first and ${second} under it.
- In the "summary" string, write the quick recap and every bullet in ${first}. Directly under each one, give the same content in ${second} as a Markdown quote line, indented to the text it translates: the recap's translation is a paragraph starting "> " right after it, a top-level bullet's translation is the next line starting with two spaces then "> ", a sub-bullet's with four spaces then "> ".
- Make the same key words bold in both lines.
- Put the [@mm:ss] anchor on the ${first} line only, none on the quote line.
- Write each heading in both languages: "## ${first} heading / ${second} heading".
- Write the title and every string in action_items, waiting_on, follow_ups and remember in ${first} only.
- The LENGTH limits apply to the ${first} text; the ${second} lines come on top of them.`
}

/** Returns a line that names the languages of a meeting, or an empty text when there was only one. */
export function spokenLanguagesLine(main: string | null, also: unknown): string {
  const spoken = [main, ...list(also)]
    .map((code) => baseLanguage(onlyText(code) ?? ''))
    .filter((code) => code)
  const names = [...new Set(spoken)].map(englishName)
  if (names.length < 2) return ''
  return `\n\nLanguages spoken: ${names.join(', ')} — mixed, often within a sentence; keep each quote, name and term in the language it was spoken.`
}
