/*
 * Draws the open panel: the field, the thread of questions and answers, the quick questions, and
 * the button that hands the meeting to an agent. Typed and quick questions both pass through
 * `submit` to `ask`, which writes to the `useThread` store. The panel draws itself again from that
 * store, so an answer is never passed back directly. The text about the meeting is gathered anew
 * for each question and each retry. When the panel goes away, its thread is emptied.
 */
import { CornerDownLeft, ExternalLink } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { textToCopy } from '../../../../src/shared/meetings/own-notes.ts'
import { CopyIconButton } from '../../../app/copy-button.tsx'
import { BotAvatar } from '../../../avatar/bot-avatar.tsx'
import { Markdown } from '../../../markdown/markdown.tsx'
import { TEXT_FIELD } from '../../../ui/behaviour/text-field.ts'
import { Button } from '../../../ui/button.tsx'
import { useLanguage } from '../../../ui/language.ts'
import { isMac } from '../../../ui/machine.ts'
import { handOffToAgent } from '../hand-off/hand-off.ts'
import { type ShownMeeting, usePage, wholeMeeting } from '../page-state.ts'
import { askedMeeting } from './ask-context.ts'
import { type Asked, ask, clearThread, isRunning, retry, useThread } from './asking.ts'
import { ASK_TITLE, QUICK } from './question-prompts.ts'

/**
 * `handOffMore` is chosen when the module loads, by the machine: a Mac promises to open the app,
 * and other machines promise a prompt to copy.
 */
const TEXTS = {
  en: {
    question: 'Your question',
    close: 'Close (esc)',
    // The spoken name must hold the visible text "esc" outside of brackets, so that voice control finds the button.
    closeName: 'Close, esc',
    ask: 'Ask',
    retry: 'Retry',
    thinking: 'Thinking…',
    handOff: 'Search across meetings or the web',
    handOffMore: isMac ? 'Open in Claude for deeper research' : 'Copy a prompt for deeper research in Claude',
  },
  zh: {
    question: '你的问题',
    close: '关闭（esc）',
    closeName: '关闭，esc',
    ask: '提问',
    retry: '重试',
    thinking: '正在想…',
    handOff: '在其他会议或网上查找',
    handOffMore: isMac ? '在 Claude 里打开，深入调研' : '复制提示词，到 Claude 里深入调研',
  },
}

interface AskPanelProps {
  meeting: ShownMeeting
  onClose: () => void
}

/** The panel in which the user asks questions about the meeting, and reads the answers. */
export function AskPanel({ meeting, onClose }: AskPanelProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const title = ASK_TITLE[language]
  const asked = useThread((thread) => thread.asked)
  const [text, setText] = useState('')
  const box = useRef<HTMLInputElement>(null)
  const isBusy = asked.some(isRunning)
  // The notes are read from the store after the meeting has loaded, so edits made in the meantime
  // still count, and notes that are null become an empty text. The promise goes to `ask` without
  // being awaited here. A meeting that fails to load therefore shows up as the error of its
  // question.
  const about = async () => askedMeeting(await wholeMeeting(meeting), usePage.getState().notes ?? '')

  // Enter in the field is not held back while an answer is being written, as the disabled buttons
  // are, so the check for a running question has to be here too.
  const submit = (question: string) => {
    if (isBusy || !question.trim()) return
    setText('')
    void ask(question, about())
  }

  useEffect(() => box.current?.focus(), [])
  // This does nothing when the panel opens: `clearThread` is returned as the cleanup, and runs
  // when the panel goes away. An answer that arrives later finds no entry to fill.
  useEffect(() => clearThread, [])
  useEffect(() => {
    const closeOnEscape = (event: KeyboardEvent) => {
      // In a dialog or another field of the page, Escape has another meaning.
      const field = (event.target as Element).closest(TEXT_FIELD) ?? box.current
      // With the focus on a button, no text field is found, `field` falls back to the panel's own
      // box, and Escape closes the panel. In another text field, `field` differs from the box, and
      // the key is left alone. The same holds if an earlier handler has called `preventDefault`.
      const isTaken = event.defaultPrevented || field !== box.current
      if (event.key === 'Escape' && !isTaken) onClose()
    }
    // Listening on the window lets handlers on the elements inside run first, so that they can
    // claim the key.
    window.addEventListener('keydown', closeOnEscape)
    return () => window.removeEventListener('keydown', closeOnEscape)
  }, [onClose])

  return (
    <section aria-label={title} className="rounded-xl bg-card p-3 shadow-float">
      <div className="flex items-center gap-2.5">
        <BotAvatar size={18} />
        <input
          ref={box}
          aria-label={texts.question}
          placeholder={`${title}…`}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => event.key === 'Enter' && submit(text)}
          className="h-7 min-w-0 flex-1 bg-transparent text-read text-ink outline-none"
        />
        <Button variant="quiet" size="sm" title={texts.close} aria-label={texts.closeName} onClick={onClose}>
          esc
        </Button>
      </div>
      {asked.length > 0 && <Thread asked={asked} onRetry={(item) => retry(item, about())} />}
      <div className="mt-3 flex flex-wrap items-center gap-1.5">
        {QUICK[language].map(({ label, prompt }) => (
          <Button key={label} size="sm" disabled={isBusy} onClick={() => submit(prompt)}>
            {label}
          </Button>
        ))}
        {text.trim() && (
          <Button
            variant="primary"
            size="sm"
            disabled={isBusy}
            icon={<CornerDownLeft size={12} />}
            onClick={() => submit(text)}
            className="ml-auto"
          >
            {texts.ask}
          </Button>
        )}
      </div>
      <HandOffButton meetingId={meeting.id} title={meeting.title} />
    </section>
  )
}

/**
 * Each entry shows one of three things: its answer, its error with a retry button, or the sign
 * that the model is thinking. The status element around the answer is there from the start,
 * because screen readers announce changes inside a live region more reliably than a region that
 * appears already filled.
 */
function Thread({ asked, onRetry }: { asked: Asked[]; onRetry: (item: Asked) => void }) {
  const { retry: again, thinking } = TEXTS[useLanguage()]
  const list = useRef<HTMLOListElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each question and each answer makes the thread longer
  useEffect(() => {
    // The height is measured in the next frame, with the new entry in place. The store replaces
    // `asked` on each change, so typing in the field doesn't scroll the list, while a new question
    // or answer does.
    const frame = requestAnimationFrame(() => list.current?.scrollTo({ top: list.current.scrollHeight }))
    return () => cancelAnimationFrame(frame)
  }, [asked])
  return (
    <ol ref={list} className="mt-3 max-h-[38vh] space-y-4 overflow-y-auto border-t border-line pt-3">
      {asked.map((item) => (
        <li key={item.id} className="group">
          <div className="mb-1 flex items-start gap-3">
            <p className="min-w-0 flex-1 font-semibold wrap-anywhere text-ink select-text">{item.question}</p>
            {item.answer !== undefined && <CopyIconButton getText={() => textToCopy(item.answer!)} />}
          </div>
          <div role="status">
            {item.answer !== undefined && <Markdown content={item.answer} className="whitespace-pre-line" />}
          </div>
          {item.error && (
            <p role="alert" className="text-muted">
              {item.error}{' '}
              <button type="button" onClick={() => onRetry(item)} className="text-ink underline">
                {again}
              </button>
            </p>
          )}
          {isRunning(item) && (
            <p role="status" className="animate-breathe text-muted">
              {thinking}
            </p>
          )}
        </li>
      ))}
    </ol>
  )
}

const HINT_SHOWN_MS = 4000

function HandOffButton({ meetingId, title }: { meetingId: string; title?: string }) {
  const { handOff, handOffMore } = TEXTS[useLanguage()]
  const [hint, setHint] = useState<string | null>(null)
  // Each new hint gets its full time. If a different one arrives after 3000 ms, the cleanup
  // cancels the timer that had 1000 ms left, and a new one runs for 4000 ms. Without that, the old
  // timer would remove the new hint early.
  useEffect(() => {
    if (!hint) return
    const timer = setTimeout(() => setHint(null), HINT_SHOWN_MS)
    return () => clearTimeout(timer)
  }, [hint])
  return (
    <>
      <button
        type="button"
        onClick={async () => setHint(await handOffToAgent(meetingId, title))}
        className="mt-3 flex w-full items-center justify-between gap-3 rounded-lg border border-line px-3 py-2 text-left hover:bg-ink/4"
      >
        <span>
          <span className="block text-ink">{handOff}</span>
          <span className="block text-sm text-faint">{handOffMore}</span>
        </span>
        <ExternalLink size={14} aria-hidden className="text-faint" />
      </button>
      {hint && (
        <p role="status" className="mt-2 text-sm text-muted">
          {hint}
        </p>
      )}
    </>
  )
}
