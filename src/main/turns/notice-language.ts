// The language in which Ombrel speaks in the chat.

import type { BotMessage } from '../../shared/contract/bot-chat.ts'
import { type InterfaceLanguage, languageOfCode } from '../../shared/interface-language.ts'
import { chatReplyLanguage, type ReplyLang, textLang } from '../assistant/conversation/reply-language.ts'
import { conversation } from '../chat/conversation.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'

/**
 * The language of the conversation. If the user has written nothing yet that shows one, `sample` decides, or else the language of
 * the interface.
 */
export function chatLanguage(rows: readonly BotMessage[], sample = ''): ReplyLang {
  return chatReplyLanguage(rows) ?? textLang(sample) ?? (resolveUiLanguage() === 'zh' ? 'zh' : 'other')
}

/** For texts in the chat that no model writes, outside of a turn. A turn has `say`. */
export async function noticeLanguage(): Promise<InterfaceLanguage> {
  return languageOfCode(chatLanguage((await conversation()).rows))
}
