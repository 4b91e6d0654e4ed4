/*
 * Offers to answer a transcript line, but renders nothing when the wording isn't that of a
 * question. A click passes the whole line on as the question.
 */
import { BotAvatar } from '../../avatar/bot-avatar.tsx'
import { useLanguage } from '../../ui/language.ts'
import { isQuestionLine } from '../question-line.ts'
import { answerQuestion } from './asking.ts'

const TEXTS = {
  en: { answer: 'Answer', more: 'Answer from this meeting and your Knowledge' },
  zh: { answer: '回答', more: '根据这场会议和你的知识库回答' },
}

/** The button after a line of the transcript that is a question. */
export function AnswerButton({ line }: { line: string }) {
  const { answer, more } = TEXTS[useLanguage()]
  // This return has to stay below `useLanguage`, because React needs the same hooks in the same
  // order at each render.
  if (!isQuestionLine(line)) return null
  return (
    <button
      type="button"
      title={more}
      aria-description={line}
      onClick={() => answerQuestion(line)}
      className="ml-1.5 inline-flex items-center gap-1 rounded-full border border-line px-1.5 align-middle text-sm text-muted transition-colors hover:bg-ink/6 hover:text-ink"
    >
      <BotAvatar size={10} />
      {answer}
    </button>
  )
}
