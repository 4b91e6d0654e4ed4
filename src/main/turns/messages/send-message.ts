import { MOST_IMAGES } from '../../../shared/chat/attachment-limits.ts'
import type { BotMessage, BotSendRequest } from '../../../shared/contract/bot-chat.ts'
import { isGoAhead } from '../../assistant/conversation/go-ahead.ts'
import { withoutPasted } from '../../assistant/trust/own-words.ts'
import { persistAttachments } from '../../chat/attachments.ts'
import { conversation } from '../../chat/conversation.ts'
import { postSystemNotice } from '../../chat/notices.ts'
import { rateOutbox } from '../../chat/outbox.ts'
import { assistantRow, postRow } from '../../chat/post-row.ts'
import { isUnwelcome } from '../../chat/unwelcome-words.ts'
import { listHistory } from '../../dictation/dictation-history.ts'
import { isAccountLeaving } from '../../foundation/running-work.ts'
import { runGoogleCommand } from '../../google/setup/setup-commands.ts'
import { answerApprovalChip, approvedByWords } from '../approvals/approval-chips.ts'
import { quietly } from '../quietly.ts'
import { parseMentions, taskIn } from '../routing/words/agent-mentions.ts'
import { fixNameTypos } from '../routing/words/agent-names.ts'
import { answerWhenFree, isTurnTaken } from '../turn-slot.ts'
import { answerMessages } from './user-turn.ts'

/**
 * Returns the marks of a message. If the user has tapped a chip, its words may come from other people or from a mail, by way of the
 * assistant. A mere "yes" counts as the user's own words.
 */
function marksOf(
  content: string,
  rows: readonly BotMessage[],
): Pick<BotMessage, 'quotesOthers' | 'quotesMail'> {
  // All rows count, since a chip can still be tapped after a scheduled task or a notice has added rows below it.
  if (isGoAhead(content)) return {}
  const offering = rows.filter(({ suggestions }) => suggestions?.includes(content))
  return {
    quotesOthers: offering.some(({ quotesOthers }) => quotesOthers !== false),
    ...(firstWith(content, rows)?.quotesMail && { quotesMail: true }),
  }
}

/**
 * Returns the row in which somebody has said this first, on a chip or as the task of an agent too. The names of agents don't count, since
 * the same task can be given to another one.
 */
function firstWith(words: string, rows: readonly BotMessage[]): BotMessage | undefined {
  const task = taskIn(words)
  const isSame = (said: string) => said === words || (said.includes(task) && taskIn(said) === task)
  return rows.find(({ role, content, suggestions = [], run }) =>
    (role === 'user' ? [content] : [...suggestions, ...(run ? [run.task] : [])]).some(isSame),
  )
}

/**
 * The part of a message that the user has typed, if somebody else may have written the rest. What they have dictated, or said in an
 * earlier message, is theirs wherever they paste it from.
 */
function typedIn(
  content: string,
  pasted: readonly string[],
  rows: readonly BotMessage[],
): Pick<BotMessage, 'typed'> {
  const sentBefore = rows.findLast((row) => row.role === 'user' && row.content === content)
  if (sentBefore) return sentBefore.typed === undefined ? {} : { typed: sentBefore.typed }
  // In the mode "ask", a model has written the result.
  const dictations = pasted.length > 0 ? listHistory().filter(({ mode }) => mode !== 'ask') : []
  const dictated = dictations.map(({ result }) => result.trim())
  const typed = withoutPasted(
    content,
    pasted.filter((text) => !dictated.includes(text.trim())),
  )
  return typed === content ? {} : { typed }
}

/** What the user had pasted into a message that is now given to another agent. */
function pastedBefore({ content, typed = content }: BotMessage): string[] {
  return content.split('\n').filter((line) => !typed.includes(line))
}

/** Stores what the user wrote and returns its row. The answer comes later, when the assistant is free. */
export async function sendMessage({
  text,
  images = [],
  files = [],
  pasted = [],
  repeats,
  handedMeeting,
  ...chosen
}: BotSendRequest): Promise<BotMessage> {
  const typed = text.trim()
  if (!typed) throw new Error('Empty message')
  const command = await runGoogleCommand(typed)
  const content = command?.text ?? typed
  const chat = await conversation()
  const repeated = chat.rows.find(({ role, ts }) => role === 'user' && ts === repeats)
  const own = typedIn(content, repeated ? pastedBefore(repeated) : pasted, chat.rows)
  const mentions = parseMentions(fixNameTypos(own.typed ?? content)).agents
  const attached = (mentions.length > 0 && repeated) || { images, files }
  const pictures = attached.images?.slice(0, MOST_IMAGES) ?? []
  // Without files, nothing may come between: a quick second message would overtake the first.
  const copies = attached.files?.length ? await persistAttachments(attached.files) : []
  const hasOnlyWords = pictures.length + copies.length === 0
  const before = [...chat.rows]
  const row = await chat.addIfStored({
    role: 'user',
    content,
    ...(mentions.length > 0 && { mentions }),
    // A command is for Ombrel itself, whoever the user has chosen.
    ...(!command && (chosen.mode === 'agent' || chosen.workspaceId) && { chosen }),
    ...(handedMeeting && { handedMeeting }),
    ...own,
    ...marksOf(content, before),
    ...(pictures.length > 0 && { images: pictures }),
    ...(copies.length > 0 && { files: copies }),
  })
  const approved = hasOnlyWords ? await approvedByWords(row, before) : null
  if (approved) {
    await answerApprovalChip('act_ok', approved, row.ts)
    return row
  }
  for (const notice of command?.notices ?? []) await postSystemNotice(notice)
  if (command?.reply) {
    await postRow({ ...assistantRow({ content: command.reply, quotesOthers: false }), answers: row.ts })
    return row
  }
  // If the assistant has said something unasked before this message, the user didn't mind it, unless they say so here.
  quietly(() => rateOutbox(isUnwelcome(content) ? 'neg' : 'pos'))
  if (isTurnTaken() || isAccountLeaving()) {
    chat.change(row, { isWaiting: true })
    chat.store().catch(() => {})
  }
  answerWhenFree([row], answerMessages)
  return row
}
