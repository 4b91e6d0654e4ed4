// The texts at the top of Home: the greeting, what the last days have brought, and what was used this month.

import type { Usage } from '../../src/shared/contract/gateway.ts'
import type { CaptureStats } from '../../src/shared/contract/home.ts'
import { counted } from '../../src/shared/counts.ts'
import { partOfDay } from '../../src/shared/dates/days.ts'
import { type InterfaceLanguage, type Texts, textIn } from '../../src/shared/interface-language.ts'
import { planUsage, roundHours } from '../app/usage.ts'

/**
 * The comma is part of the language: Chinese uses a full-width one without a space after it.
 */
const GREETINGS = {
  en: { morning: 'Good morning', afternoon: 'Good afternoon', evening: 'Good evening', comma: ', ' },
  zh: { morning: '早上好', afternoon: '下午好', evening: '晚上好', comma: '，' },
}

export function greeting(hour: number, name: string, language: InterfaceLanguage): string {
  // The comma is split off so that words holds only the parts of the day, which partOfDay picks
  // from.
  const { comma, ...words } = GREETINGS[language]
  // An empty name makes the bracket an empty string, so "Good morning" stands alone; with "Ada" it
  // becomes "Good morning, Ada".
  return words[partOfDay(hour)] + (name && comma + name)
}

/** Counts what was added to Knowledge in the last seven days. Returns null when nothing was. */
export function captureLine(stats: CaptureStats, language: InterfaceLanguage): string | null {
  const { meetings, dictations, journalEntries } = stats
  // Gives false for a count of zero, which the filter below removes. With 1 meeting, 0 dictations
  // and 2 journal entries, two parts are left to join.
  const say = (count: number, texts: Texts) => count > 0 && textIn(language, texts)
  const parts = [
    say(meetings, { en: counted(meetings, 'meeting'), zh: `${meetings} 场会议` }),
    say(dictations, { en: counted(dictations, 'dictation'), zh: `${dictations} 次听写` }),
    say(journalEntries, {
      en: counted(journalEntries, 'journal entry', 'journal entries'),
      zh: `${journalEntries} 条日志`,
    }),
  ].filter(Boolean)
  if (parts.length === 0) return null
  return textIn(language, {
    en: `This week your Knowledge grew by ${parts.join(' · ')}.`,
    zh: `本周你的知识库新增了 ${parts.join(' · ')}。`,
  })
}

export function usageLine(usage: Usage, language: InterfaceLanguage): string {
  const { hours, meetings } = planUsage(usage)
  // Rounded before the noun is chosen, so that the noun fits the number on screen: 1.006 hours
  // become "1 transcription hour", not "hours".
  const shown = roundHours(hours)
  return textIn(language, {
    en: `This month: ${counted(shown, 'transcription hour')} · ${counted(meetings, 'meeting')}`,
    zh: `本月：转写 ${shown} 小时 · ${meetings} 场会议`,
  })
}
