import type { BotMessage } from '../../shared/contract/chat.ts'
import { type InterfaceLanguage, languageOfCode } from '../../shared/interface-language.ts'
import { chatReplyLanguage } from '../assistant/reply-language.ts'
import { conversation } from '../chat/conversation.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'

/** The language for texts in the chat that no model writes: that of the conversation, or else of the interface. */
export async function noticeLanguage(rows?: readonly BotMessage[]): Promise<InterfaceLanguage> {
  const language = chatReplyLanguage(rows ?? (await conversation()).rows)
  return language ? languageOfCode(language) : resolveUiLanguage()
}
