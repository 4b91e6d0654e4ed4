// The view that the live window shows after a meeting, with the summary and the action items.

import { Check, X } from 'lucide-react'
import { type ReactNode, Suspense, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import { shownTitle } from '../../../src/shared/meetings/shown-title.ts'
import { keyPointsFirst, stripMoments } from '../../../src/shared/meetings/summary-anchors.ts'
import { type ModelFailure, noSummaryText } from '../../../src/shared/model-failure.ts'
import { CopyButton } from '../../app/copy-button.tsx'
import { lateScreen } from '../../app/late-screen.tsx'
import { notedText } from '../../markdown/noted-text.tsx'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { NotesSaveError } from '../notes/below-notes.tsx'
import { START_TEXTS, useLive } from '../recording.ts'
import { NotesCard, useNotesOffer } from './send-notes-card.tsx'
import { WrapUpSpinner } from './wrap-up-spinner.tsx'
import { actionsOf, createWrapUp, wrapUpMarkdown } from './wrap-up-state.ts'

/**
 * Milliseconds between two steps of the text below the spinner. A wait of ten seconds reaches step
 * 4, as the timer fires at 2.4, 4.8, 7.2 and 9.6 seconds.
 */
const STEP_MS = 2400

/**
 * Both languages need the same keys, because the components pick a language once and then read the
 * entries by name. `starting` is a function since the quotation marks around the title differ too.
 */
const TEXTS = {
  en: {
    ended: 'Meeting ended',
    close: 'Close',
    isWriting: 'Your meeting is being wrapped up.',
    isReady: 'The summary is ready.',
    summary: 'Summary',
    openPage: 'Open page',
    openPageMore: 'Open the full meeting page in the main window',
    finish: 'Save & close',
    starting: (title: string) => `Starting “${title}”`,
    draft: 'Quick draft — a more thorough pass will replace this shortly.',
    discarded: "Nothing was said in this recording, so it wasn't kept.",
    retry: 'Retry summary',
    tooShort: 'Not much was said in this recording — too little to summarize.',
    none: 'No summary available for this meeting.',
    actions: 'Follow-up actions',
    copyMore: 'Copy summary & action items as markdown',
  },
  zh: {
    ended: '会议已结束',
    close: '关闭',
    isWriting: '正在整理你的会议。',
    isReady: '纪要写好了。',
    summary: '纪要',
    openPage: '打开页面',
    openPageMore: '在主窗口里打开完整的会议页面',
    finish: '保存并关闭',
    starting: (title: string) => `正在开始「${title}」`,
    draft: '这是快速草稿——更完整的一版很快就会换上。',
    discarded: '这次录音里没人说话，所以没有保留。',
    retry: '重试',
    tooShort: '这次录音里说的话太少，写不成纪要。',
    none: '这场会议没有纪要。',
    actions: '行动项',
    copyMore: '复制纪要和行动项，Markdown 格式',
  },
}

/**
 * Made once, outside the components: a new component type in each render would make React mount
 * the summary afresh each time. Its code comes through a dynamic import, so whatever renders it
 * needs a `Suspense` around it.
 */
const Markdown = lateScreen(async () => (await import('../../markdown/markdown.tsx')).Markdown)

/**
 * Joins the store of one meeting to the screen. The store's `loading` switches between spinner and
 * content, and what the store holds about the meeting, a failure or a discarded recording decides
 * which content that is. Everything that changes the store happens in `createWrapUp`; this
 * component only starts it, reads it and passes on clicks.
 */
export function WrapUp({ id, onClose }: { id: string; onClose: () => void }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // The initializer runs only at the first render, so the store and its flags outlive later
  // renders. For the same reason a changed `id` has no effect here: another meeting needs a newly
  // mounted view, for example through a different `key`.
  const [wrapUp] = useState(() => createWrapUp(id))
  const { meeting, loading, failure, discarded } = useStore(wrapUp.store)
  const actions = actionsOf(meeting)
  // Runs again during a retry, because `load` sets `loading` back to true.
  const step = useStep(loading)
  // Shared by the card and the footer: while the offer is waiting, the closing button steps back
  // to the secondary style.
  const offer = useNotesOffer(meeting)
  // `start` returns its own clean-up function, which React calls when the view goes away. That
  // cancels the timer, ends the subscription and makes answers that arrive later be ignored.
  useEffect(wrapUp.start, [])
  // Loads the code that shows the summary while the summary is still being written.
  useEffect(Markdown.fetchAhead, [])

  // Both the cross in the header and the button in the footer end here, so either way of closing
  // hands the summary to the chat. This also works while the summary is still loading.
  function finish() {
    // Isn't awaited, and a failure is swallowed inside, so closing neither waits for the chat nor
    // fails with it.
    wrapUp.toChat()
    onClose()
  }

  // A discarded recording has no meeting in the store, so the title falls back to the general text
  // and the copy button stays away. The hidden status line tells screen readers when the writing
  // starts and when a summary is there; without a summary it becomes empty.
  return (
    <div className="flex h-full flex-col bg-surface">
      <header className="drag-region flex h-13 shrink-0 items-center gap-2 pr-2.5 pl-4">
        <Check size={16} className="shrink-0 text-success" aria-hidden />
        <h1 className="min-w-0 flex-1 truncate text-lg font-semibold text-ink">
          {meeting?.title ? shownTitle(meeting.title, language) : texts.ended}
        </h1>
        <IconButton label={texts.close} icon={<X size={16} />} onClick={finish} />
      </header>
      <p role="status" className="sr-only">
        {loading ? texts.isWriting : meeting?.summary && texts.isReady}
      </p>
      <NextStart />
      {loading ? (
        <WrapUpSpinner step={step} />
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
        <main tabIndex={0} className="min-h-0 flex-1 overflow-y-auto px-4 pt-1 pb-5 select-text">
          <Label>{texts.summary}</Label>
          <Summary meeting={meeting} failure={failure} discarded={discarded} onRetry={wrapUp.retry} />
          <Actions actions={actions} />
        </main>
      )}
      <NotesCard offer={offer} />
      <NotesSaveError />
      <footer className="flex shrink-0 items-center gap-2 border-t border-line py-3 pr-4 pl-1">
        {!discarded && (
          <Button variant="quiet" title={texts.openPageMore} onClick={wrapUp.openPage}>
            {texts.openPage}
          </Button>
        )}
        {/* Comes with the summary, so it stands where it moves no button under the pointer. */}
        {!loading && meeting && (meeting.summary?.trim() || actions.length > 0) && (
          <CopyButton variant="quiet" title={texts.copyMore} getText={() => wrapUpMarkdown(meeting)} />
        )}
        <Button variant={offer.isWaiting ? 'secondary' : 'primary'} className="ml-auto" onClick={finish}>
          {texts.finish}
        </Button>
      </footer>
    </div>
  )
}

/** A line above the summary about the next meeting, while its recording starts or if that has failed. */
function NextStart() {
  const language = useLanguage()
  const { notStarted, preparing } = START_TEXTS[language]
  // Selects just this part of the live state, so that other changes in it don't render the line
  // again.
  const starting = useLive(({ live }) => live?.state.starting)
  if (!starting) return null
  const { title, note, error } = starting
  // `error` decides the role, the colours and the heading together. As an alert, a failure is
  // announced at once, while a status waits its turn. The second line takes the error first, then
  // the note, then the general text.
  return (
    <div
      role={error ? 'alert' : 'status'}
      className={classes(
        'shrink-0 px-4 py-2 text-pretty select-text',
        error ? 'bg-danger/10 text-danger' : 'bg-ink/6 text-muted',
      )}
    >
      <p className="truncate font-semibold">
        {error ? notStarted : TEXTS[language].starting(shownTitle(title, language))}
      </p>
      <p>{error ?? note ?? preparing}</p>
    </div>
  )
}

/** Counts what the text below the spinner says, which changes every few seconds. */
function useStep(isRunning: boolean): number {
  // Isn't set back when the counting stops: if the first wait ended at step 3, a retry goes on
  // from 3.
  const [step, setStep] = useState(0)
  useEffect(() => {
    if (!isRunning) return
    // Adds to the last value instead of reading `step`, which this closure would keep as it was
    // when the effect ran, so the count would get stuck after one step.
    const timer = setInterval(() => setStep((last) => last + 1), STEP_MS)
    return () => clearInterval(timer)
  }, [isRunning])
  return step
}

function Label({ children }: { children: ReactNode }) {
  return <h2 className="mt-2 mb-2 text-xs font-semibold tracking-widest text-muted uppercase">{children}</h2>
}

/**
 * `failure` and `discarded` matter only as long as the meeting has no summary.
 */
interface SummaryProps {
  meeting: MeetingRecord | null
  failure: ModelFailure | null
  discarded: boolean
  onRetry: () => void
}

/**
 * The first case that fits wins: a summary, a discarded recording, a failure, too little said,
 * nothing known. A summary has to come first, because an update can bring one after a failed load,
 * and such an update leaves `failure` in the store as it was.
 */
function Summary({ meeting, failure, discarded, onRetry }: SummaryProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // An empty summary counts as none and falls through to the sentences below.
  if (meeting?.summary) {
    return (
      <>
        <Suspense>
          <Markdown content={keyPointsFirst(stripMoments(meeting.summary))} boldFigures />
        </Suspense>
        {meeting.summaryDraft && <p className="mt-3 text-sm text-faint">{texts.draft}</p>}
      </>
    )
  }
  if (discarded) return <Sentence>{texts.discarded}</Sentence>
  // The retry sets `loading`, so this message and its button give way to the spinner until the new
  // answer is there.
  if (failure) {
    return (
      <>
        <Sentence>{noSummaryText(failure, language)}</Sentence>
        <Button className="mt-3" onClick={onRetry}>
          {texts.retry}
        </Button>
      </>
    )
  }
  // Also reached with no meeting at all, for example when it couldn't be read and no reason was
  // given.
  return <Sentence>{meeting?.summaryTooShort ? texts.tooShort : texts.none}</Sentence>
}

function Sentence({ children }: { children: ReactNode }) {
  return <p className="text-read text-pretty text-muted">{children}</p>
}

function Actions({ actions }: { actions: string[] }) {
  const texts = TEXTS[useLanguage()]
  // Without this, the heading would stand above an empty list.
  if (actions.length === 0) return null
  return (
    <section className="mt-6">
      <Label>{texts.actions}</Label>
      <ul className="list-disc space-y-1.5 pl-5 text-read text-ink marker:text-accent">
        {actions.map((action, position) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two actions can read the same
          <li key={position} className="wrap-anywhere">
            {notedText(action)}
          </li>
        ))}
      </ul>
    </section>
  )
}
