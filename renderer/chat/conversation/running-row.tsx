import { lastLine } from '../../../src/shared/chat/agent-output.ts'
import type { RunningTurn } from '../../../src/shared/contract/bot-chat.ts'
import { useNow } from '../../ui/behaviour/use-now.ts'
import { useLanguage } from '../../ui/language.ts'
import { useChat } from '../chat-state.ts'
import { workedFor } from '../worked-time.ts'
import { AssistantName } from './assistant-row.tsx'

const SECOND_MS = 1000
/** The time is shown only if an answer takes longer than this. */
const SHOWN_FROM_MS = 3000

/**
 * Shows what the assistant is doing. `turn` is null until the core has received the message. The row is as high as an answer of
 * one line, so that nothing moves when the answer replaces it.
 */
export function RunningRow({ turn }: { turn: RunningTurn | null }) {
  return (
    <div className="pb-3">
      <AssistantName isAtWork>{turn && <WorkingTimer startedAt={turn.startedAt} />}</AssistantName>
      <div role="status" className="flex min-h-lh items-center text-read text-muted italic">
        {turn?.status || <Output />}
      </div>
    </div>
  )
}

/** Shows the last line of what a coding agent writes. */
function Output() {
  const output = useChat((chat) => chat.output)
  if (!output) return <ThinkingDots />
  return (
    // Nobody wants to hear each word twice: the answer is read out when it is there.
    <span aria-live="off" className="truncate font-mono text-sm not-italic">
      {lastLine(output)}
    </span>
  )
}

function WorkingTimer({ startedAt }: { startedAt: number }) {
  const language = useLanguage()
  const worked = useNow(SECOND_MS).getTime() - startedAt
  return (
    worked >= SHOWN_FROM_MS && (
      <span className="text-sm font-normal text-faint tabular-nums">{workedFor(worked, language)}</span>
    )
  )
}

const THINKING = { en: 'Thinking…', zh: '正在想…' }

function ThinkingDots() {
  const language = useLanguage()
  return (
    <span className="flex gap-1">
      <span className="sr-only">{THINKING[language]}</span>
      {[0, 150, 300].map((delay) => (
        <span
          key={delay}
          className="size-1.5 animate-breathe rounded-full bg-muted"
          style={{ animationDelay: `${delay}ms` }}
        />
      ))}
    </span>
  )
}
