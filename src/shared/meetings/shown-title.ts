import type { InterfaceLanguage } from '../interface-language.ts'
import { CALL_TITLE, UNTITLED_EVENT, UNTITLED_MEETING } from './meeting-titles.ts'

const IN_CHINESE = new Map([
  [UNTITLED_MEETING, '未命名会议'],
  [UNTITLED_EVENT, '（无标题）'],
  ['Meeting', '会议'],
])

/**
 * The title as a page shows it. Titles that nobody has chosen are stored in English, by which they are recognised, but are shown
 * in the language of the interface.
 */
export function shownTitle(title: string, language: InterfaceLanguage): string {
  if (language === 'en') return title
  return IN_CHINESE.get(title.trim()) ?? title.replace(CALL_TITLE, '$1 会议')
}
