/*
 * Turns what a page sends for the chat into typed values and passes them to the turn, the
 * conversation or the ratings. A message is rebuilt field by field, so fields that aren't named
 * here go no further.
 */
import { isAgentId } from '../../../shared/agent-profiles.ts'
import type { BotChatRequests } from '../../../shared/contract/bot-chat.ts'
import { list, number, onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { conversation } from '../../chat/conversation.ts'
import { logExchange } from '../../chat/notices.ts'
import { rateReply } from '../../chat/reply-feedback.ts'
import { listedRow } from '../../chat/stored-rows.ts'
import { sendMessage } from '../../turns/messages/send-message.ts'
import { cancelTurn, clearChat, runningTurn } from '../../turns/turn-slot.ts'
import type { HandlersOf } from './handlers.ts'

export const botChatHandlers: HandlersOf<BotChatRequests> = {
  'bot:send': (message) => {
    // The three lists are taken out and read entry by entry. Of the images only data URLs go on,
    // so a web address among them is dropped. A mode other than 'agent' becomes 'auto', and an
    // unknown agent id becomes undefined.
    const { images, files, pasted, ...words } = record(message)
    return sendMessage({
      text: text(words.text),
      images: texts(images).filter((url) => url.startsWith('data:image/')),
      files: list(files).map((file) => ({ name: text(record(file).name), path: text(record(file).path) })),
      pasted: texts(pasted),
      repeats: number(words.repeats),
      handedMeeting: onlyText(words.handedMeeting),
      mode: words.mode === 'agent' ? 'agent' : 'auto',
      agentId: isAgentId(words.agentId) ? words.agentId : undefined,
      workspaceId: onlyText(words.workspaceId),
    })
  },
  'bot:running': runningTurn,
  'bot:cancel': () => cancelTurn(),
  'bot:clear': clearChat,
  'bot:history': async () => (await conversation()).rows.map(listedRow),
  'bot:images': async (ts) => (await conversation()).rows.find((row) => row.ts === ts)?.images ?? [],
  'bot:feedback': (input) => {
    // Any value other than 'up' or 'down' becomes null, which takes back a rating given before.
    const { ts, feedback } = record(input)
    return rateReply(number(ts), feedback === 'up' || feedback === 'down' ? feedback : null)
  },
  'bot:logExchange': (where, question, answer) => logExchange(text(where), text(question), text(answer)),
}
