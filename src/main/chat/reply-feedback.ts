// Keeps the replies that the user rated as good or bad, so that the assistant can learn from them.

import type { BotMessage } from '../../shared/contract/bot-chat.ts'
import { excerpt, inOneLine } from '../../shared/text.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import { conversation } from './conversation.ts'

type Feedback = NonNullable<BotMessage['feedback']>

interface RatedReply {
  /** The timestamp of the reply's row. */
  at: number
  feedback: Feedback
  question: string
  reply: string
  /** Whether the reply may repeat the user's mail. */
  quotesMail: boolean
}

const MOST_RATED = 40
const QUESTION_CHARS = 200
const REPLY_CHARS = 400
/** How many of them the assistant is told about. */
const MOST_TOLD = 10

const file = stateFile<{ rows: RatedReply[] }>(
  () => dataPath('bot', 'feedback.json'),
  ({ rows }) => ({ rows: list(rows).flatMap(asRated) }),
)

function asRated(stored: unknown): RatedReply[] {
  const { at, feedback, question, reply, quotesMail } = record(stored)
  if (!Number.isFinite(at) || (feedback !== 'up' && feedback !== 'down')) return []
  return [
    {
      at: at as number,
      feedback,
      question: text(question),
      reply: text(reply),
      quotesMail: quotesMail !== false,
    },
  ]
}

/** Rates a reply of the assistant. Null removes the rating. */
export async function rateReply(ts: number, feedback: Feedback | null): Promise<void> {
  const chat = await conversation()
  const at = chat.rows.findIndex((row) => row.ts === ts && row.role === 'assistant')
  const reply = chat.rows[at]
  if (!reply) return
  const question = chat.rows.slice(0, at).findLast(({ role }) => role === 'user')
  chat.change(reply, { feedback: feedback ?? undefined })
  await chat.store()
  saveRating(reply, feedback, question?.content ?? '')
}

function saveRating(
  { ts, content, quotesMail = false }: BotMessage,
  feedback: Feedback | null,
  question: string,
): void {
  const rated = feedback && {
    at: ts,
    feedback,
    question: excerpt(inOneLine(question), 0, QUESTION_CHARS),
    reply: excerpt(inOneLine(content), 0, REPLY_CHARS),
    quotesMail,
  }
  try {
    file.change((state) => {
      const others = state.rows.filter(({ at }) => at !== ts)
      state.rows = [...others, ...(rated ? [rated] : [])].slice(-MOST_RATED)
    })
  } catch {
    // The row in the conversation already has the rating, and `stateFile` has logged the error.
  }
}

/** To be called when something was deleted of which these replies may tell. */
export function forgetRatings(mayTell: (text: string) => boolean = () => true): void {
  file.change((state) => {
    state.rows = state.rows.filter(({ question, reply }) => !mayTell(`${question}\n${reply}`))
  })
}

/**
 * The latest replies that were rated, one line each, leaving out those up to the time `since`. What may repeat a mail
 * is left out, since nobody may learn from that.
 */
export function ratedReplies(since = 0): string {
  return file
    .read()
    .rows.filter(({ at }) => at > since)
    .slice(-MOST_TOLD)
    .map(({ feedback, question, reply, quotesMail }) => {
      const judged = feedback === 'down' ? 'marked UNHELPFUL' : 'marked helpful'
      return `- [${judged}] asked: "${question}" → replied: ${quotesMail ? 'something about mails' : `"${reply}"`}`
    })
    .join('\n')
}
