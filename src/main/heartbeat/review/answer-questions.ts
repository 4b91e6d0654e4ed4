// Answers the questions that the evening review has noted from the user's day. The user reads the answers the next morning.

import { shortDateIn } from '../../../shared/dates/day-labels.ts'
import { atLocal } from '../../../shared/dates/days.ts'
import { withoutMemories } from '../../assistant/reply/reply-blocks.ts'
import { hasNothingToSay } from '../../chat/quiet-words.ts'
import type { ReviewQuestion } from '../heartbeat-state.ts'
import { answerUnasked, headline } from '../unasked-turn.ts'

interface Review {
  questions: ReviewQuestion[]
  zh: boolean
  /** The day of the questions, as YYYY-MM-DD. */
  day: string
  /** The day on which the user will read the answers. */
  readOn: string
  /** The answers that were prepared earlier. Only that to the follow-up question is then checked again. */
  earlier?: Answers
}

/** Models like to add a full stop, or to write the word in bold. */
const SKIPPED = /^[^\p{L}\p{N}\n]*SKIP[^\p{L}\p{N}\n]*$/mu

interface Answers {
  /** With their chips as the last lines. */
  message: string
  quotesMail: boolean
}

/** Returns null if there are no answers. Throws if the model gives none. */
export async function answerReview(review: Review): Promise<Answers | 'skipped' | null> {
  const reply = await answerUnasked({
    question: () => questionFor(review),
    // The questions come from what was said on that day, without the user's mail.
    marks: { quotesOthers: true, quotesMail: review.earlier?.quotesMail === true },
    about: review.questions.map(({ q }) => q).join('\n'),
    language: review.zh ? 'zh' : 'other',
    mayPrepare: false,
  })
  if (reply === 'skipped') return reply
  const { said } = withoutMemories(reply.content)
  const isSkipped = !said || SKIPPED.test(said) || hasNothingToSay(said)
  return isSkipped ? null : { message: said, quotesMail: reply.quotesMail }
}

function questionFor(review: Review): string {
  const { questions, day, earlier } = review
  const dayLabel = labelOf(day, review)
  if (earlier === undefined) {
    const lines = questions.map(
      ({ kind, q, why, plan }, at) => `${at + 1}. (${kind}) ${q} — why: ${why}; check: ${plan}`,
    )
    return [
      `${headline('Evening review')} ${rulesFor(review)}`,
      `From the user's day (${dayLabel}) these questions were noted:\n${lines.join('\n')}`,
      RESEARCH,
    ].join('\n\n')
  }
  const number =
    Math.max(
      0,
      questions.findIndex(({ kind }) => kind === 'follow-up'),
    ) + 1
  return [
    `${headline('Morning refresh')} ${rulesFor(review)}`,
    `This reply was prepared earlier for the user's day (${dayLabel}):\n${earlier.message}`,
    `Check again only the question under the bold heading ${number}, with your reading tools: replies, calendar and status may have changed. If they have, return the whole reply with that answer updated and everything else word for word. If not, return the reply exactly as it is. Keep the lines at the end that begin with ">>> ".`,
  ].join('\n\n')
}

/** Words a day as the user reads it. */
const labelOf = (day: string, { zh }: Review) => shortDateIn(zh ? 'zh' : 'en', atLocal(day))

function rulesFor(review: Review): string {
  const name = review.zh ? 'Chinese' : "the user's language"
  return `This is not a message of the user. Write the entire reply in ${name}. The user reads it on the morning of ${labelOf(review.readOn, review)}, so never say "today", "tomorrow" or "tonight" in any language: name the date. Ombrel adds the greeting and what it has saved; write only the answers. Never mention heartbeats, reviews, checks or tools. This turn only reads: nothing is saved, scheduled or sent.`
}

const RESEARCH = `Research them now with your reading tools: the meeting in question, Knowledge, the calendar and mail if they are connected, and the weather if the user travels. Write one message, with each question as a bold numbered heading and below it a concrete answer of 2 to 5 lines: names, dates and figures, no preamble and no padding. What somebody else has said is told as theirs. A question that can't be answered from what you can reach gets one honest line. End with up to two lines that begin with ">>> ", each a next step as the user would say it. If no question can be answered at all, reply exactly SKIP.`
