import { MOST_IMAGES } from '../../shared/chat/message-limits.ts'
import type { BotMessage, BotSendRequest } from '../../shared/contract/chat.ts'
import { isGoAhead } from '../assistant/trust/go-ahead.ts'
import { persistAttachments } from '../chat/attachments.ts'
import { conversation } from '../chat/conversation.ts'
import { rateOutbox } from '../chat/outbox.ts'
import { isUnwelcome } from '../chat/unwelcome-words.ts'
import { answerApprovalChip, approvedByWords } from './background/approval-chips.ts'
import { quietly } from './quietly.ts'
import { answerWhenFree } from './turn-slot.ts'
import { answerMessages } from './user-turn.ts'

/** A tap on a chip says what the assistant worded, maybe after others. A mere "yes" is the user's own all the same. */
function wasOffered(content: string, rows: readonly BotMessage[]): boolean {
  // The chips stay in reach when a task or a notice has said something after them.
  const offersIt = ({ quotesOthers, suggestions }: BotMessage) =>
    quotesOthers !== false && suggestions?.includes(content)
  return !isGoAhead(content) && rows.some(offersIt)
}

/** Stores what the user wrote. The answer comes when it is this message's turn, and nobody waits here for it. */
export async function sendMessage({ text, images = [], files = [] }: BotSendRequest): Promise<BotMessage> {
  const content = text.trim()
  if (!content) throw new Error('Empty message')
  const [pictures, copies] = [images.slice(0, MOST_IMAGES), await persistAttachments(files)]
  const chat = await conversation()
  const hasOnlyWords = pictures.length + copies.length === 0
  const approved = hasOnlyWords ? approvedByWords(content, chat.rows) : null
  const row = await chat.addIfStored({
    role: 'user',
    content,
    quotesOthers: wasOffered(content, chat.rows),
    ...(pictures.length > 0 && { images: pictures }),
    ...(copies.length > 0 && { files: copies }),
  })
  if (approved) {
    await answerApprovalChip('act_ok', approved)
    return row
  }
  // Whoever writes on after the assistant has said something unasked didn't mind it, unless the words say so.
  quietly(() => rateOutbox(isUnwelcome(content) ? 'neg' : 'pos'))
  answerWhenFree(row, answerMessages)
  return row
}
