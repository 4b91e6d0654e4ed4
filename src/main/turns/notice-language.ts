import type { BotMessage } from '../../shared/contract/chat.ts'
import { chatReplyLanguage, isChinese } from '../assistant/reply-language.ts'
import { conversation } from '../chat/conversation.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'

/** Whether the user is told in Chinese what no answer of a model says: as in the chat, or else as in the interface. */
export async function speaksChinese(rows?: readonly BotMessage[]): Promise<boolean> {
  const language = chatReplyLanguage(rows ?? (await conversation()).rows)
  return language ? isChinese(language) : resolveUiLanguage() === 'zh'
}
