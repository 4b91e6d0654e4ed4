import type { InterfaceLanguage } from '../interface-language.ts'
import { BANNER_MEETING_APPS, isAutoMeetingTitle, UNTITLED_EVENT } from './meeting-titles.ts'

/**
 * The title as a page shows it. Titles that nobody has chosen are stored in English, by which they are recognised, but are shown
 * in the language of the interface.
 */
export function shownTitle(title: string, language: InterfaceLanguage): string {
  if (language === 'en' || !isAutoMeetingTitle(title)) return title
  const trimmed = title.trim()
  if (trimmed === UNTITLED_EVENT) return '（无标题）'
  const app = BANNER_MEETING_APPS.find((name) => trimmed === `${name} meeting`)
  if (app) return `${app} 会议`
  return trimmed === 'Meeting' ? '会议' : '未命名会议'
}
