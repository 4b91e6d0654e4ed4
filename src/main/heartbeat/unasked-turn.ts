// A turn that the assistant takes by itself. It may read, and prepare actions for the user's approval, but it changes
// nothing. As soon as the assistant is wanted for something else, it ends without a result.

import type { BotMessage } from '../../shared/contract/bot-chat.ts'
import { longDate, timeOfDay } from '../../shared/dates/day-labels.ts'
import { type Answer, answer } from '../assistant/answer.ts'
import type { ReplyLang } from '../assistant/conversation/reply-language.ts'
import type { Recalled } from '../assistant/turn.ts'
import { conversation } from '../chat/conversation.ts'
import type { Marks } from '../chat/marks.ts'
import { chatLanguage } from '../turns/notice-language.ts'
import { takeUnaskedTurn } from '../turns/turn-slot.ts'

/** How many rows of the chat the model sees. */
const SEEN_ROWS = 8

interface Unasked {
  /** Returns what the model is asked, for the chat as it is now. */
  question(rows: readonly BotMessage[]): string
  /** The marks of that question. */
  marks: Marks
  /** What else the question repeats from earlier. It marks the answer only if that repeats it, too. */
  recalled?(rows: readonly BotMessage[]): Recalled[]
  /** What the question is about in a few words, by which memories and knowledge pages are chosen. */
  about: string
  language: ReplyLang
  mayPrepare: boolean
}

/**
 * Throws if the model gives no answer, even after it was asked again. Returns "skipped" if the assistant was busy, or was wanted
 * for something else before it had finished.
 */
export async function answerUnasked({ question, recalled, ...asked }: Unasked): Promise<Answer | 'skipped'> {
  const outcome = await takeUnaskedTurn(async (turn) => {
    try {
      const { rows } = await conversation()
      // This question is never added to the chat, since the user didn't write it.
      const row: BotMessage = { role: 'user', content: question(rows), ts: Date.now() }
      const reply = await answer([...rows.slice(-SEEN_ROWS), row], {
        ...turn,
        language: asked.language,
        occasion: 'ownTask',
        mayPrepare: asked.mayPrepare,
        task: { instruction: asked.about, ...asked.marks, recalled: recalled?.(rows) },
      })
      if (reply.hasWords && /\p{L}/u.test(reply.content)) return reply
      // What stands in for the missing answer is meant for somebody who has asked.
      if (reply.prepared.length > 0) return { ...reply, content: '' }
      throw new Error('The model has written nothing.')
    } catch (error) {
      if (turn.signal.aborted) return 'busy'
      throw error
    }
  })
  return outcome === 'busy' ? 'skipped' : outcome
}

/** The language in which the user writes. `sample` decides if they have written nothing yet. */
export async function unaskedLanguage(sample = ''): Promise<ReplyLang> {
  return chatLanguage((await conversation()).rows, sample)
}

/** Begins a question, such as "[Heartbeat — Tuesday, Sep 29, 10:31]". */
export function headline(name: string): string {
  const now = new Date()
  return `[${name} — ${longDate(now)}, ${timeOfDay(now)}]`
}
