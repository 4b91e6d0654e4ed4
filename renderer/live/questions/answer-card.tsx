/*
 * Renders the state of the question store: the question, its progress, answer or error, and the
 * knowledge that is searched. The components keep no copy of that state; a retry or a dismissal
 * goes back to the store, whose next state is then drawn. Sources of an answer become buttons that
 * lead to a moment of the transcript, a meeting or a page. The card also opens the store's
 * questions for the session that is live.
 */
import { X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { KnowledgeScope } from '../../../src/shared/contract/meetings.ts'
import { counted } from '../../../src/shared/counts.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { textToCopy } from '../../../src/shared/meetings/own-notes.ts'
import { CopyButton } from '../../app/copy-button.tsx'
import { BotAvatar } from '../../avatar/bot-avatar.tsx'
import { Markdown } from '../../markdown/markdown.tsx'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { Chip } from '../../ui/chip.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { useLive } from '../recording.ts'
import { showMoment } from '../transcript-view.ts'
import { tailOfQuestion } from './answer-refs.ts'
import type { AskRef } from './ask-sources.ts'
import { type AskAnswer, askQuestion, dismissAnswer, isThinking, openQuestions, useAsk } from './asking.ts'

const TEXTS = {
  en: {
    title: 'Ombrel Assisted Answer',
    dismiss: 'Dismiss (esc)',
    retry: 'Retry',
    thinking: 'Thinking…',
    moment: 'Show this moment in the transcript',
    meeting: 'Open this meeting',
    page: (title: string) => `Open "${title}" in Knowledge`,
    articles: (count: number) => counted(count, 'article'),
    // An empty scope text means that nothing narrows the search, so the words for all of Knowledge
    // take its place.
    from: (scope: string) => `From ${scope || 'all of Knowledge'}`,
  },
  zh: {
    title: 'Ombrel 的回答',
    dismiss: '关闭（esc）',
    retry: '重试',
    thinking: '正在想…',
    moment: '在转写里看这一刻',
    meeting: '打开这场会议',
    page: (title: string) => `在知识库里打开「${title}」`,
    articles: (count: number) => `${count} 个页面`,
    from: (scope: string) => `参考：${scope || '整个知识库'}`,
  },
}

/** Shows the last question with its answer, and which part of the user's knowledge is searched in this meeting. */
export function AnswerCard() {
  const language = useLanguage()
  const { asked, scope } = useAsk()
  const sessionId = useLive(({ live }) => live?.state.session?.id)
  // Runs again when the session id changes and does nothing while there is none. `void` keeps the
  // result of the call from React, which would take a returned value for a cleanup function.
  useEffect(() => void (sessionId && openQuestions(sessionId)), [sessionId])
  // The key makes React mount a new card when the question's text changes, so that the effects
  // that run once, such as scrolling into view, run for that question too. The scope is shown even
  // if nothing was asked.
  return (
    <>
      {asked && <Answer key={asked.question} asked={asked} />}
      {scope && (
        <p className="shrink-0 truncate px-4 pt-1.5 text-sm text-faint">{scopeText(scope, language)}</p>
      )}
    </>
  )
}

function Answer({ asked }: { asked: AskAnswer }) {
  const texts = TEXTS[useLanguage()]
  // `answer` stays undefined until there is one, which differs from an empty answer: the checks
  // below compare with undefined, so even an empty text gets its footer. Without sources, the
  // footer has just the copy button.
  const { question, answer, refs = [], error } = asked
  const card = useRef<HTMLElement>(null)
  // In a small window, the card may appear outside the visible part.
  useEffect(() => void card.current!.scrollIntoView({ block: 'nearest' }), [])
  // The question may have come from the field or from a line of the transcript, where the focus still is.
  useEffect(() => {
    // An Escape that another handler has already used, and marked with `preventDefault`, doesn't
    // dismiss the card too.
    const press = ({ key, defaultPrevented }: KeyboardEvent) => {
      if (key === 'Escape' && !defaultPrevented) dismissAnswer()
    }
    window.addEventListener('keydown', press)
    // Needs the same function that was added. Otherwise each card that was ever mounted would go
    // on listening.
    return () => window.removeEventListener('keydown', press)
  }, [])
  // The heading shows just the end of a long question, while its tooltip and a retry use the whole
  // text.
  return (
    <section
      ref={card}
      aria-label={texts.title}
      // It gets smaller and scrolls where suggestions need its room.
      className="mx-3 mt-2 flex max-h-[40vh] min-h-28 flex-col rounded-lg border border-line bg-card shadow-card"
    >
      <header className="flex shrink-0 items-start gap-2 py-2 pr-1.5 pl-2.5">
        <BotAvatar size={16} />
        <div className="min-w-0 flex-1">
          <p className="text-sm text-muted">{texts.title}</p>
          <p title={question} className="font-medium text-pretty wrap-anywhere text-ink">
            {tailOfQuestion(question)}
          </p>
        </div>
        <IconButton label={texts.dismiss} size="sm" icon={<X size={13} />} onClick={dismissAnswer} />
      </header>
      {/* The sources scroll together with the answer, because long names would leave no room for it. */}
      <div className="min-h-0 overflow-y-auto">
        <div aria-live="polite" className="px-3 pb-2.5">
          {answer !== undefined && <Markdown content={answer} className="whitespace-pre-line" />}
          {error && (
            <p className="text-muted">
              {error} <LinkButton onClick={() => askQuestion(question)}>{texts.retry}</LinkButton>
            </p>
          )}
          {isThinking(asked) && <p className="animate-breathe text-muted">{texts.thinking}</p>}
        </div>
        {answer !== undefined && (
          <footer className="flex flex-wrap items-center gap-1.5 px-2.5 pb-2">
            <CopyButton size="sm" variant="quiet" getText={() => textToCopy(answer)} />
            {refs.map((ref) => (
              <Reference key={ref.id} to={ref} />
            ))}
          </footer>
        )}
      </div>
    </section>
  )
}

/**
 * Shows one source. A `doc` gets a plain chip, because `openRef` has nothing to open for it; the
 * other kinds get a button.
 */
function Reference({ to }: { to: AskRef }) {
  const texts = TEXTS[useLanguage()]
  // Has to come before the button: `tipOf` treats whatever is neither a moment nor a meeting as a
  // page.
  if (to.kind === 'doc') return <Chip title={to.title}>{to.title}</Chip>
  return (
    <Button size="sm" title={tipOf(to, texts)} onClick={() => openRef(to)}>
      ↗ {to.title}
    </Button>
  )
}

/**
 * Takes the texts of either language, since both have the same shape as the English ones.
 */
function tipOf(ref: AskRef, { moment, meeting, page }: (typeof TEXTS)['en']): string {
  if (ref.kind === 'time') return moment
  return ref.kind === 'meeting' ? meeting : page(ref.title)
}

/**
 * The kinds exclude each other, so at most one branch runs. A moment is shown in this window's
 * transcript, while the other two are requests whose rejection is swallowed here, so that it
 * doesn't surface as an unhandled one.
 */
function openRef(ref: AskRef): void {
  if (ref.kind === 'time') showMoment(ref.at)
  if (ref.kind === 'meeting') ombrel.win.openMeeting(ref.meetingId).catch(() => {})
  if (ref.kind === 'page') {
    const { wiki, relPath } = ref
    ombrel.palette.action({ kind: 'open', wiki, relPath }).catch(() => {})
  }
}

/**
 * Joins the parts of the scope that are set. In Chinese, the tags a and b with two pages and no
 * wiki give "参考：#a #b · 2 个页面".
 */
function scopeText({ wiki, tags = [], pages = [] }: KnowledgeScope, language: InterfaceLanguage): string {
  const { articles, from } = TEXTS[language]
  // A missing wiki gives undefined, no tags give an empty string and no pages give false. The
  // filter drops all three, so no stray separator appears.
  const parts = [
    wiki && spaceName(wiki, language),
    tags.map((tag) => `#${tag}`).join(' '),
    pages.length > 0 && articles(pages.length),
  ].filter(Boolean)
  return from(parts.join(' · '))
}
