import { X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { KnowledgeScope } from '../../../src/shared/contract/meetings.ts'
import { counted } from '../../../src/shared/counts.ts'
import { spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { useCopy } from '../../app/use-copy.ts'
import { BotAvatar } from '../../avatar/bot-avatar.tsx'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { Chip } from '../../ui/chip.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { LinkButton } from '../../ui/link-button.tsx'
import { useLive } from '../recording.ts'
import { showMoment } from '../transcript-view.ts'
import { tailOfQuestion } from './answer-refs.ts'
import type { AskRef } from './ask-sources.ts'
import { type AskAnswer, askQuestion, dismissAnswer, isThinking, openQuestions, useAsk } from './asking.ts'

/** Shows the last question with its answer, and which part of the user's knowledge is searched in this meeting. */
export function AnswerCard() {
  const { asked, scope } = useAsk()
  const sessionId = useLive(({ live }) => live?.state.session?.id)
  useEffect(() => void (sessionId && openQuestions(sessionId)), [sessionId])
  return (
    <>
      {asked && <Answer key={asked.question} asked={asked} />}
      {scope && <p className="shrink-0 truncate px-4 pt-1.5 text-sm text-faint">{scopeText(scope)}</p>}
    </>
  )
}

function Answer({ asked }: { asked: AskAnswer }) {
  const { question, answer, refs = [], error } = asked
  const card = useRef<HTMLElement>(null)
  // In a small window, the card may appear outside the visible part.
  useEffect(() => void card.current!.scrollIntoView({ block: 'nearest' }), [])
  return (
    <section
      ref={card}
      aria-label="Ombrel Assisted Answer"
      className="mx-3 mt-2 flex max-h-[40vh] shrink-0 flex-col rounded-lg border border-line bg-card shadow-card"
      onKeyDown={({ key }) => key === 'Escape' && dismissAnswer()}
    >
      <header className="flex shrink-0 items-start gap-2 py-2 pr-1.5 pl-2.5">
        <BotAvatar size={16} />
        <div className="min-w-0 flex-1">
          <p className="text-sm text-muted">Ombrel Assisted Answer</p>
          <p title={question} className="font-medium text-pretty wrap-anywhere text-ink">
            {tailOfQuestion(question)}
          </p>
        </div>
        <IconButton label="Dismiss (esc)" size="sm" icon={<X size={13} />} onClick={dismissAnswer} />
      </header>
      {/* The sources scroll together with the answer, because long names would leave no room for it. */}
      <div className="min-h-0 overflow-y-auto">
        <div aria-live="polite" className="px-3 pb-2.5">
          {answer !== undefined && (
            <p className="whitespace-pre-wrap wrap-anywhere text-ink select-text">{answer}</p>
          )}
          {error && (
            <p className="text-muted">
              {error} <LinkButton onClick={() => askQuestion(question)}>Retry</LinkButton>
            </p>
          )}
          {isThinking(asked) && <p className="animate-breathe text-muted">Thinking…</p>}
        </div>
        {answer !== undefined && (
          <footer className="flex flex-wrap items-center gap-1.5 px-2.5 pb-2">
            <CopyButton text={answer} />
            {refs.map((ref) => (
              <Reference key={ref.id} to={ref} />
            ))}
          </footer>
        )}
      </div>
    </section>
  )
}

function CopyButton({ text }: { text: string }) {
  const [isCopied, copy, hasFailed] = useCopy(() => text)
  let label = 'Copy'
  if (isCopied) label = 'Copied ✓'
  if (hasFailed) label = "Couldn't copy"
  return (
    <Button size="sm" variant="quiet" onClick={copy}>
      {label}
    </Button>
  )
}

function Reference({ to }: { to: AskRef }) {
  if (to.kind === 'doc') return <Chip title={to.title}>{to.title}</Chip>
  return (
    <Button size="sm" title={tipOf(to)} onClick={() => openRef(to)}>
      ↗ {to.title}
    </Button>
  )
}

function tipOf(ref: AskRef): string {
  if (ref.kind === 'time') return 'Show this moment in the transcript'
  return ref.kind === 'meeting' ? 'Open this meeting' : `Open "${ref.title}" in Knowledge`
}

function openRef(ref: AskRef): void {
  if (ref.kind === 'time') showMoment(ref.at)
  if (ref.kind === 'meeting') ombrel.win.openMeeting(ref.meetingId).catch(() => {})
  if (ref.kind === 'page') {
    const { wiki, relPath } = ref
    ombrel.palette.action({ kind: 'open', wiki, relPath }).catch(() => {})
  }
}

function scopeText({ wiki, tags = [], pages = [] }: KnowledgeScope): string {
  const parts = [
    wiki && spaceName(wiki),
    tags.map((tag) => `#${tag}`).join(' '),
    pages.length > 0 && counted(pages.length, 'article'),
  ].filter(Boolean)
  return `From ${parts.join(' · ') || 'all of Knowledge'}`
}
