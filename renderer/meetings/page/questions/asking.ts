// Sends the user's questions about the meeting to a model, and keeps them with their answers for as long as the panel is open.

import { create } from 'zustand'
import type { ChatMessage } from '../../../../src/shared/contract/assist.ts'
import { textIn } from '../../../../src/shared/interface-language.ts'
import { UNTITLED_MEETING } from '../../../../src/shared/meetings/meeting-titles.ts'
import { shownTitle } from '../../../../src/shared/meetings/shown-title.ts'
import { modelErrorText } from '../../../../src/shared/model-failure.ts'
import { languageOfText } from '../../../../src/shared/words/language-of-text.ts'
import { ombrel } from '../../../ombrel.ts'
import { askAboutTranscript, NO_ANSWER } from '../../../transcript/ask-about-transcript.ts'
import { languageNow } from '../../../ui/language.ts'
import { type AskedMeeting, askContext } from './ask-context.ts'
import { SYSTEM } from './question-prompts.ts'

export interface Asked {
  id: string
  question: string
  /** While neither this nor `error` is there, the answer is being written. */
  answer?: string
  error?: string
}

export const useThread = create<{ asked: Asked[] }>(() => ({ asked: [] }))

export const isRunning = ({ answer, error }: Asked) => answer === undefined && error === undefined

export function clearThread(): void {
  useThread.setState({ asked: [] })
}

const EARLIER_MESSAGES = 6

export async function ask(typed: string, about: AskedMeeting | Promise<AskedMeeting>): Promise<void> {
  const question = typed.trim()
  const earlier = useThread.getState().asked
  if (!question || earlier.some(isRunning)) return
  const id = crypto.randomUUID()
  useThread.setState({ asked: [...earlier, { id, question }] })

  // The meeting comes before the questions, since a server answers faster if a request begins like the last one.
  const messages = (meeting: AskedMeeting, said: string): ChatMessage[] => [
    { role: 'system', content: SYSTEM },
    { role: 'user', content: `MEETING CONTEXT:\n${askContext(meeting, said)}` },
    ...earlier.flatMap(exchange).slice(-EARLIER_MESSAGES),
    { role: 'user', content: `QUESTION: ${question}` },
  ]
  try {
    const meeting = await about
    const answer = await askAboutTranscript(question, meeting.said, (said) =>
      ombrel.assist.chat(messages(meeting, said)),
    )
    settle(id, { answer: answer || NO_ANSWER[languageNow()] })
    if (answer) ombrel.bot.logExchange(placeOf(question, meeting.title), question, answer).catch(() => {})
  } catch (error) {
    settle(id, { error: modelErrorText(error, languageNow()) })
  }
}

/** Asks a question again that has failed. It becomes the latest one. */
export function retry({ id, question }: Asked, about: AskedMeeting | Promise<AskedMeeting>): void {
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

/** Records the answer or the error of a question. If the panel was closed in the meantime, nothing happens. */
function settle(id: string, outcome: Partial<Asked>) {
  useThread.setState(({ asked }) => ({
    asked: asked.map((item) => (item.id === id ? { ...item, ...outcome } : item)),
  }))
}

/** Says where a question was asked, for the conversation with the assistant, in which it is recorded. */
function placeOf(question: string, title?: string): string {
  return textIn(languageOfText(question), {
    en: `asked on the meeting page "${title || UNTITLED_MEETING}"`,
    zh: `会议《${shownTitle(title || UNTITLED_MEETING, 'zh')}》页面提问`,
  })
}
