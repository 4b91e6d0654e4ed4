import type { InterfaceLanguage } from './interface-language.ts'

const IN_ENGLISH: [written: RegExp, english: string][] = [
  [/^Email addresses the user gave in chat\b.*/, 'Email addresses you gave in the chat'],
]
const IN_CHINESE: [written: RegExp, chinese: string][] = [
  [/^Email addresses the user gave in chat\b.*/, '你在聊天里给过的邮箱地址'],
  [/^How recurring meetings are usually set up\b.*/, '例会通常怎么设置（纪要样式、会上说的语言）'],
  [/^Reminders usually sit at (\S+)$/, '提醒通常设在 $1'],
  [/^Usually active (\S+)$/, '你通常在 $1 用 Ombrel'],
]

/** The title of a memory as people read it. What Ombrel notes about their habits is stored in English, for the language model. */
export function shownMemory(description: string, language: InterfaceLanguage): string {
  const wordings = language === 'en' ? IN_ENGLISH : IN_CHINESE
  return wordings.reduce((text, [written, shown]) => text.replace(written, shown), description)
}
