import { chatReplyLanguage, isChinese } from '../assistant/reply-language.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'

/** Whether the user is told in Chinese what no answer of a model says: as in the chat, or else as in the interface. */
export async function speaksChinese(): Promise<boolean> {
  const language = await chatReplyLanguage()
  return language ? isChinese(language) : resolveUiLanguage() === 'zh'
}
