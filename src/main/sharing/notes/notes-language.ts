// The language of a meeting's notes, and how they say when the meeting was.

import type { MeetingRecord } from '../../../shared/contract/meetings.ts'
import { shortDateIn, shortWeekday, timeSpan } from '../../../shared/dates/day-labels.ts'
import { type InterfaceLanguage, languageOfCode, textIn } from '../../../shared/interface-language.ts'
import { baseLanguage, LANGS } from '../../../shared/languages.ts'
import { dominantLanguage } from '../../../shared/words/dominant-language.ts'
import { countHan } from '../../../shared/words/east-asian.ts'
import { languageOfText } from '../../../shared/words/language-of-text.ts'

const EXCERPT_CHARS = 400
const ENOUGH_CHINESE = 8

/**
 * Returns the code of the language in which the summary is written: the one that was chosen for it, or else the one
 * that was mostly spoken. The recording may have been set to another one. Chinese is always "zh".
 */
export function notesLanguage(
  meeting: Pick<MeetingRecord, 'summaryLanguage' | 'language' | 'title' | 'summary'>,
): string {
  const { summaryLanguage, language = '', title, summary = '' } = meeting
  // A summary in two languages has the second one in quoted lines.
  const lines = summary.split('\n').filter((line) => !line.trim().startsWith('>'))
  const own = lines.join('\n')
  const { dominant } = dominantLanguage(own)
  if (!summaryLanguage && (dominant === 'en' || dominant === 'zh')) return dominant
  const [code = ''] = (summaryLanguage || language).split('+')
  // Names, terms and English headings can leave less than most of a Chinese text in Chinese.
  const points = own.replace(/^#.*$/gm, '')
  const isChinese = countHan(points) >= ENOUGH_CHINESE && languageOfText(points) === 'zh'
  if (!summaryLanguage && isChinese && baseLanguage(code) === 'en') return 'zh'
  if (languageOfCode(code) === 'zh') return 'zh'
  if (LANGS.includes(baseLanguage(code))) return baseLanguage(code)
  const excerpt = `${title} ${own.slice(0, EXCERPT_CHARS)}`
  const isEnough = countHan(excerpt) >= ENOUGH_CHINESE
  return isEnough ? languageOfText(excerpt) : 'en'
}

/** Returns "Thu, Oct 8 · 10:00 – 10:42" or "10月8日 周四 · 10:00 – 10:42", or an empty text if the start is unknown. */
export function notesWhen(startISO: string, endISO: string | undefined, language: InterfaceLanguage): string {
  const start = new Date(startISO)
  if (Number.isNaN(start.getTime())) return ''
  const [weekday, date] = [shortWeekday(start, language), shortDateIn(language, startISO)]
  const day = textIn(language, { en: `${weekday}, ${date}`, zh: `${date} ${weekday}` })
  return `${day} · ${timeSpan(startISO, endISO)}`
}
