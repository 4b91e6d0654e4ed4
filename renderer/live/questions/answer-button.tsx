import { BotAvatar } from '../../avatar/bot-avatar.tsx'
import { isQuestionLine } from '../question-line.ts'
import { answerQuestion } from './asking.ts'

/** The button after a line of the transcript that is a question. */
export function AnswerButton({ line }: { line: string }) {
  if (!isQuestionLine(line)) return null
  return (
    <button
      type="button"
      title="Answer from this meeting and your Knowledge"
      onClick={() => answerQuestion(line)}
      className="ml-1.5 inline-flex items-center gap-1 rounded-full border border-line px-1.5 align-middle text-sm text-muted transition-colors hover:bg-ink/6 hover:text-ink"
    >
      <BotAvatar size={10} />
      Answer
    </button>
  )
}
