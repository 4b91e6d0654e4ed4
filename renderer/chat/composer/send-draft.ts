// Sends the user's messages to the assistant, whether they were typed, chosen with a button or come from another screen.

import { MOST_IMAGES } from '../../../src/shared/chat/attachment-limits.ts'
import type { AgentChoice, BotSendRequest } from '../../../src/shared/contract/bot-chat.ts'
import { friendlyError } from '../../app/error-text.ts'
import { ombrel } from '../../ombrel.ts'
import { workspacesKnown } from '../../workspaces/known-workspaces.ts'
import { addRow, changeRow, chatLanguage, dropRow, useChat } from '../chat-state.ts'
import { NOT_SENT } from '../kept-messages.ts'
import { type ChatRow, type Draft, EMPTY_DRAFT } from '../messages.ts'
import { choiceForMessage } from './agent-choice.tsx'
import { tellLeftOut } from './attach-files.ts'

/** Sends the message that the user has written, and clears the field for the next one. */
export function sendDraft(): void {
  const { draft } = useChat.getState()
  if (!draft.text.trim()) return
  useChat.setState({ draft: EMPTY_DRAFT })
  void send(draft)
}

/**
 * Sends a message without changing what the user is writing. `place` is for a message that belongs to another workspace or agent than
 * those that the chat uses now, or repeats the request of an earlier one.
 */
export async function send(
  {
    text,
    images = [],
    coming = [],
    files = [],
    pasted = [],
    handedMeeting,
  }: Partial<Draft> & Pick<BotSendRequest, 'handedMeeting'>,
  place: AgentChoice & Pick<BotSendRequest, 'repeats'> = {},
): Promise<void> {
  const content = text?.trim()
  if (!content) return
  // The time stamps of the core are whole numbers, so the fraction keeps this one different from all of them.
  const ownTs = Date.now() + Math.random()
  const row: ChatRow = {
    role: 'user',
    content,
    ts: ownTs,
    ownTs,
    files,
    pasted,
    handedMeeting,
    isSending: true,
  }
  addRow(images.length > 0 ? { ...row, images } : row)
  try {
    // A message from another screen can be sent at the moment when the chat opens.
    await workspacesKnown()
    const choice = { ...choiceForMessage(), ...place }
    const late = coming.length > 0 ? await Promise.all(coming) : []
    const pictures = [...images, ...late.filter((url) => url !== null)].slice(0, MOST_IMAGES)
    if (pictures.length > images.length) changeRow(ownTs, { images: pictures })
    // For a command such as "/setup google", the core stores a sentence.
    const {
      ts,
      content: said,
      images: shown,
      files: kept = [],
    } = await ombrel.bot.send({
      text: content,
      ...(pictures.length > 0 && { images: pictures }),
      ...(files.length > 0 && { files: files.map(({ name, path }) => ({ name, path })) }),
      ...(pasted.length > 0 && { pasted }),
      ...(handedMeeting && { handedMeeting }),
      ...choice,
    })
    changeRow(ownTs, { ts, content: said, ...(shown && { images: shown }), files: kept, isSending: false })
    // The core leaves out what it can't read, such as a folder or a file that was moved away.
    tellLeftOut(files.filter(({ name }) => !kept.some((copy) => copy.name === name)))
  } catch (error) {
    changeRow(ownTs, { isSending: false, problem: friendlyError(error, notSentText()) })
  }
}

export function notSentText(): string {
  return NOT_SENT[chatLanguage(useChat.getState())]
}

/** Sends a message again as it was. */
export async function sendAgain(row: ChatRow): Promise<void> {
  const images = row.images ?? (row.hasImages ? await ombrel.bot.images(row.ts) : [])
  if (row.problem) dropRow(row)
  const { content: text, files, pasted, handedMeeting } = row
  await send({ text, images, files, pasted, handedMeeting })
}
