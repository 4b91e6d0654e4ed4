// Finds out which language a text is mostly written in, by counting words. A language model that is left to guess
// changes its language because of a few foreign names.

import { countHan, HANGUL, KANA } from './east-asian.ts'

interface LanguageVerdict {
  /** Null for another language, and for a text too short to tell. */
  dominant: 'en' | 'zh' | 'mixed' | null
  /** From 0 to 1. */
  enShare: number
  /** How much text was counted: one for each English word, a half for each Chinese character. */
  units: number
}

const DECISIVE = 0.7
const MIN_UNITS = 40

const SPEAKER_LABEL = /^[ \t]*(?:##[ \t]*)?[^:\n]{1,40}:/gm
const TIME_STAMP = /\[?\b\d{1,2}:\d{2}(?::\d{2})?\]?/g
const LATIN_WORD = /[a-zß-ÿ][a-zß-ÿ'’-]+/gi
const KANA_OR_HANGUL = new RegExp(`[${KANA}${HANGUL}]`, 'g')

export function dominantLanguage(text: string): LanguageVerdict {
  const spoken = text.replace(SPEAKER_LABEL, '').replace(TIME_STAMP, '')
  const words = spoken.match(LATIN_WORD) ?? []
  const chinese = countHan(spoken)
  const otherCjk = spoken.match(KANA_OR_HANGUL)?.length ?? 0
  const units = words.length + chinese / 2
  const enShare = units && words.length / units

  const verdict = (dominant: LanguageVerdict['dominant']) => ({ dominant, enShare, units })
  if (units < MIN_UNITS || otherCjk > chinese * 0.2) return verdict(null)
  if (enShare <= 1 - DECISIVE) return verdict('zh')
  if (!isEnglish(words)) return verdict(null)
  return verdict(enShare >= DECISIVE ? 'en' : 'mixed')
}

/**
 * Returns the last lines of a prompt, which tell the model in which language to write; an empty text when the language
 * isn't clear. `what` is what the prompt calls the text.
 */
export function languageDecisionLine(text: string, what = 'the material'): string {
  const { dominant } = dominantLanguage(text)
  if (dominant !== 'en' && dominant !== 'zh') return ''
  const language = dominant === 'en' ? 'ENGLISH' : 'CHINESE'
  return `\n\nLANGUAGE DECISION (counted from ${what}): write in ${language}. Names, terms and short fragments in the other language stay as they are; do not switch languages because of them.`
}

/** Returns whether words in Latin letters are English, judged by the small words that every sentence needs. */
function isEnglish(words: string[]): boolean {
  const lower = words.map((word) => word.toLowerCase())
  const [english, ...others] = SMALL_WORDS.map((known) => lower.filter((word) => known.has(word)).length)
  return english! >= Math.max(3, words.length * 0.04) && others.every((count) => english! > count)
}

/** The small words of English, Spanish, French, German, Portuguese, Italian and Dutch. */
const SMALL_WORDS = [
  'the and to of in is that it for on with as was we you this are be have not at they but so if about what just',
  'el la de que en los las un una por con para es se no del al como más pero sus lo está',
  'le la les de des du et un une en est que qui pour dans ne pas ce sur au aux nous vous il',
  'der die das und ist nicht ein eine zu den dem mit sich auf für von im es wir ich auch noch',
  'os as de do da dos das que em um uma para com não se por mais ao nos',
  'il la le di che un una per non in con sono del della gli lo anche come',
  'de het een en van ik je dat niet op is te zijn met voor ook maar dan wij we',
].map((words) => new Set(words.split(' ')))
