import type { BotMessage } from '../../shared/contract/chat.ts'
import { type InterfaceLanguage, languageOfCode } from '../../shared/interface-language.ts'
import { chatReplyLanguage } from '../assistant/reply-language.ts'
import { conversation } from '../chat/conversation.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'

/** The language for what the user is told outside of a model's answers: that of the chat, or else of the interface. */
export async function noticeLanguage(rows?: readonly BotMessage[]): Promise<InterfaceLanguage> {
  const language = chatReplyLanguage(rows ?? (await conversation()).rows)
  return language ? languageOfCode(language) : resolveUiLanguage()
}
