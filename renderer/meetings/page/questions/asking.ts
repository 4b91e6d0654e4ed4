// The questions that the user asks about the meeting, and their answers. They last as long as the panel is open.

import { create } from 'zustand'
import type { ChatMessage } from '../../../../src/shared/contract/assistant.ts'
import { textIn } from '../../../../src/shared/interface-language.ts'
import { MODEL_FAILURES, modelFailure } from '../../../../src/shared/model-failure.ts'
import { errMsg } from '../../../../src/shared/text.ts'
import { languageOfText } from '../../../../src/shared/words/language-of-text.ts'
import { ombrel } from '../../../ombrel.ts'
import { askAboutTranscript } from '../../../transcript/ask-about-transcript.ts'
import { type AskedMeeting, askContext } from './ask-context.ts'
import { SYSTEM } from './question-prompts.ts'

export interface Asked {
  id: string
  question: string
  /** Neither this nor `error`: the answer is being written. */
  answer?: string
  error?: string
}

export const useThread = create<{ asked: Asked[] }>(() => ({ asked: [] }))

export const isRunning = ({ answer, error }: Asked) => answer === undefined && error === undefined

export function clearThread(): void {
  useThread.setState({ asked: [] })
}

const EARLIER_MESSAGES = 6

export async function ask(typed: string, about: AskedMeeting): Promise<void> {
  const question = typed.trim()
  const earlier = useThread.getState().asked
  if (!question || earlier.some(isRunning)) return
  const id = crypto.randomUUID()
  useThread.setState({ asked: [...earlier, { id, question }] })

  // The meeting first: a model that has just read it answers the next question sooner.
  const messages = (said: string): ChatMessage[] => [
    { role: 'system', content: SYSTEM },
    { role: 'user', content: `MEETING CONTEXT:\n${askContext(about, said)}` },
    ...earlier.flatMap(exchange).slice(-EARLIER_MESSAGES),
    { role: 'user', content: `QUESTION: ${question}` },
  ]
  try {
    const answer = await askAboutTranscript(question, about.said, (said) =>
      ombrel.assist.chat(messages(said)),
    )
    settle(id, { answer: answer || '(no answer)' })
    if (answer) ombrel.bot.logExchange(place(question, about.title), question, answer).catch(() => {})
  } catch (error) {
    settle(id, { error: MODEL_FAILURES[modelFailure(errMsg(error))] })
  }
}

/** Asks a question that failed once more, now as the latest. */
export function retry({ id, question }: Asked, about: AskedMeeting): void {
  if (useThread.getState().asked.some(isRunning)) return
  useThread.setState(({ asked }) => ({ asked: asked.filter((other) => other.id !== id) }))
  void ask(question, about)
}

function exchange({ question, answer }: Asked): ChatMessage[] {
  if (answer === undefined) return []
  return [
    { role: 'user', content: question },
    { role: 'assistant', content: answer },
  ]
}

/** The panel may have been closed meanwhile: then there is nothing to settle. */
function settle(id: string, outcome: Partial<Asked>) {
  useThread.setState(({ asked }) => ({
    asked: asked.map((item) => (item.id === id ? { ...item, ...outcome } : item)),
  }))
}

/** Where the conversation with the assistant says that the question was asked. */
function place(question: string, title?: string): string {
  return textIn(languageOfText(question), {
    en: `asked on the meeting page "${title || 'untitled'}"`,
    zh: `会议《${title || '未命名'}》页面提问`,
  })
}
