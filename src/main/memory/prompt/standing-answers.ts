// Stores answers to questions that the user asks again and again. Ombrel prepares them at night from the memories.

import { excerpt } from '../../../shared/text.ts'
import { number, record, trimmed } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { lastForgottenAt } from '../forgotten.ts'

/** For each topic, the words of questions that its answer helps with. Earlier topics come first in a prompt. */
const QUESTIONS = {
  rhythm:
    /每周|每天|周[一二三四五六日]|例会|日程|作息|几点|什么时候|安排|schedule|routine|weekly|every week|every day|every morning|when do i|my week|calendar rhythm/i,
  people:
    /谁|哪些人|同事|团队|合作|联系人|老板|客户|who (?:do|is|are)|team|colleague|people|contact|coworker|manager|client/i,
  style:
    /风格|语气|格式|怎么写|怎么回|回复|纪要|摘要|偏好|习惯|prefer|style|tone|format|how (?:do|should) (?:i|you) (?:write|reply|answer|summari)|notes format/i,
  projects: /项目|在做|进展|推进|计划|目标|重点|project|working on|progress|roadmap|priorit|initiative|goal/i,
}
type Topic = keyof typeof QUESTIONS
const TOPICS = Object.keys(QUESTIONS) as Topic[]

const ANSWER_CHARS = 400
const MOST_AT_ONCE = 2

const file = stateFile(
  () => dataPath('memory', '.models.json'),
  ({ updatedAt, answers, quotesMail }) => ({
    updatedAt: number(updatedAt),
    answers: filledAnswers(record(answers)),
    // Those of earlier versions may repeat a mail. The next night writes them again.
    quotesMail: quotesMail !== false,
  }),
)

function filledAnswers(answers: Record<string, unknown>): Partial<Record<Topic, string>> {
  const texts = TOPICS.map((topic) => [topic, excerpt(trimmed(answers[topic]), 0, ANSWER_CHARS)])
  return Object.fromEntries(texts.filter(([, text]) => text))
}

/**
 * Stores the answers in the reply of a model, which has read nothing that may come from the user's mail. They may be
 * empty. If the reply is something else, the earlier ones stay. `readAt` is when the memories were read that the model
 * was given.
 */
export function writeStandingAnswers(reply: Record<string, unknown>, readAt: number): void {
  const isReply = TOPICS.some((topic) => typeof reply[topic] === 'string')
  if (isReply) file.write({ updatedAt: readAt, answers: filledAnswers(reply), quotesMail: false })
}

/**
 * Returns the answers that fit a question, for its prompt. Empty when none fits, or when the user has deleted a memory since
 * they were written.
 */
export function standingAnswersFor(question: string): { text: string; quotesMail: boolean } {
  const { answers, updatedAt, quotesMail } = file.read()
  const isOutdated = updatedAt < lastForgottenAt()
  const fitting = TOPICS.filter((topic) => answers[topic] && QUESTIONS[topic].test(question))
  if (isOutdated || fitting.length === 0) return { text: '', quotesMail: false }
  const lines = fitting.slice(0, MOST_AT_ONCE).map((topic) => `- ${topic}: ${answers[topic]}`)
  return { text: ['Standing answers (maintained nightly from memory):', ...lines].join('\n'), quotesMail }
}
