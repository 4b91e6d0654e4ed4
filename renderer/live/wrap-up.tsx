// The view that the live window shows after a meeting, with the summary and the action items.

import { Check, Copy, X } from 'lucide-react'
import { type ReactNode, Suspense, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { MeetingRecord } from '../../src/shared/contract/meetings.ts'
import { plainSummary } from '../../src/shared/meetings/summary-anchors.ts'
import { type ModelFailure, noSummaryText } from '../../src/shared/model-failure.ts'
import { lateScreen } from '../app/late-screen.tsx'
import { useCopy } from '../app/use-copy.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { NotesSaveError } from './below-notes.tsx'
import { NotesCard, useNotesOffer } from './notes-card.tsx'
import { useLive } from './recording.ts'
import { WRAPUP_STEPS, WrapUpSpinner } from './wrap-up-spinner.tsx'
import { actionsOf, createWrapUp, wrapUpMarkdown } from './wrap-up-state.ts'

/**
 * Four steps at this pace take 9.6 seconds, then the first text comes back.
 */
const STEP_MS = 2400
const COPY_FEEDBACK_MS = 1500

const Markdown = lateScreen(async () => (await import('../markdown/markdown.tsx')).Markdown)

/**
 * Switches between the spinner and the minutes by the store's `loading`. The cards and the footer
 * stay in place in both states, so the user can close the view or open the page before the summary
 * is there.
 */
export function WrapUp({ id, onClose }: { id: string; onClose: () => void }) {
  // The initializer runs on the first render only, so the store and its functions survive later
  // renders. Another `id` on a mounted view would change nothing: the parent has to mount a new
  // one.
  const [wrapUp] = useState(() => createWrapUp(id))
  const { meeting, loading, failure, discarded } = useStore(wrapUp.store)
  // Used for the copied text and to decide whether there is something to copy. The view below gets
  // the meeting itself.
  const summary = plainSummary(meeting?.summary ?? '')
  const actions = actionsOf(meeting)
  // Called here and not in the spinner, so the position isn't lost when the spinner goes away.
  const step = useStep(loading)
  const offer = useNotesOffer(meeting)
  // Handed over as it is, so that React calls the function returned by `start` when the view goes
  // away.
  useEffect(wrapUp.start, [])
  // Loads the code that shows the summary while the summary is still being written.
  useEffect(Markdown.fetchAhead, [])

  // Both the X and "Save & close" end here. The wrap-up is handed to the chat first, while this
  // view is still mounted.
  function finish() {
    wrapUp.toChat()
    onClose()
  }

  // The hidden status line stays on the page and only its text changes, which is what screen
  // readers announce. It is empty when loading ends without a summary. "Copy" needs a finished
  // load and a summary or an action, and "Open page" is left out for a discarded recording.
  return (
    <div className="flex h-full flex-col bg-surface">
      <header className="drag-region flex h-13 shrink-0 items-center gap-2 pr-2.5 pl-4">
        <Check size={16} className="shrink-0 text-success" aria-hidden />
        <h1 className="min-w-0 flex-1 truncate text-lg font-semibold text-ink">
          {meeting?.title || 'Meeting ended'}
        </h1>
        <IconButton label="Close" icon={<X size={16} />} onClick={finish} />
      </header>
      <p role="status" className="sr-only">
        {loading ? 'Your meeting is being wrapped up.' : meeting?.summary && 'The minutes are ready.'}
      </p>
      <NextStart />
      {loading ? (
        <WrapUpSpinner stepText={step} />
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
        <main tabIndex={0} className="min-h-0 flex-1 overflow-y-auto px-4 pt-1 pb-5 select-text">
          <Label>Summary</Label>
          <Summary meeting={meeting} failure={failure} discarded={discarded} onRetry={wrapUp.retry} />
          <Actions actions={actions} />
        </main>
      )}
      <NotesCard offer={offer} />
      <NotesSaveError />
      <footer className="flex shrink-0 items-center gap-2 border-t border-line py-3 pr-4 pl-1">
        {!loading && (summary.trim() || actions.length > 0) && (
          <CopyButton getText={() => wrapUpMarkdown(summary, actions)} />
        )}
        {!discarded && (
          <Button
            variant="quiet"
            title="Open the full meeting page in the main window"
            onClick={wrapUp.openPage}
          >
            Open page
          </Button>
        )}
        <Button variant={offer.isWaiting ? 'secondary' : 'primary'} className="ml-auto" onClick={finish}>
          Save & close
        </Button>
      </footer>
    </div>
  )
}

/** A line above the summary about the next meeting, while its recording starts or if that has failed. */
function NextStart() {
  // Selects just this part of the state, so new segments don't redraw the line.
  const starting = useLive(({ live }) => live?.state.starting)
  if (!starting) return null
  const { title, note, error } = starting
  // An error makes this an alert, which screen readers announce at once; a normal start is a
  // polite status. The second line takes the error, then the note, then the fixed sentence: a
  // start titled "Sync" with neither shows “Starting “Sync”” and "Getting the recorder ready…".
  return (
    <div
      role={error ? 'alert' : 'status'}
      className={classes(
        'shrink-0 px-4 py-2 text-pretty select-text',
        error ? 'bg-danger/10 text-danger' : 'bg-ink/6 text-muted',
      )}
    >
      <p className="truncate font-semibold">{error ? "Recording didn't start" : `Starting “${title}”`}</p>
      <p>{error ?? note ?? 'Getting the recorder ready…'}</p>
    </div>
  )
}

/** Returns the text below the spinner, which changes every few seconds. */
function useStep(isRunning: boolean): string {
  // Isn't set back when loading ends, so a retry goes on with the text at which the last wait
  // stopped.
  const [step, setStep] = useState(0)
  useEffect(() => {
    // No timer runs once loading is over. When it starts again, the changed dependency starts a
    // new one.
    if (!isRunning) return
    // The remainder leads from the last text to the first: with four steps, 3 becomes (3 + 1) % 4
    // = 0.
    const timer = setInterval(() => setStep((last) => (last + 1) % WRAPUP_STEPS.length), STEP_MS)
    return () => clearInterval(timer)
  }, [isRunning])
  // The index stays between 0 and the last step, so the assertion holds.
  return WRAPUP_STEPS[step]!
}

/**
 * A second-level heading, below the title of the meeting in the header.
 */
function Label({ children }: { children: ReactNode }) {
  return <h2 className="mt-2 mb-2 text-xs font-semibold tracking-widest text-muted uppercase">{children}</h2>
}

interface SummaryProps {
  meeting: MeetingRecord | null
  failure: ModelFailure | null
  discarded: boolean
  onRetry: () => void
}

/**
 * The order of the checks decides what the user reads. An existing summary goes first, so a
 * failure never hides it; then come a discarded recording, a failure, and last the cases in which
 * nothing went wrong.
 */
function Summary({ meeting, failure, discarded, onRetry }: SummaryProps) {
  if (meeting?.summary) {
    return (
      <>
        <Suspense>
          <Markdown content={plainSummary(meeting.summary)} boldFigures />
        </Suspense>
        {meeting.summaryDraft && (
          <p className="mt-3 text-sm text-faint">
            Quick draft — a more thorough pass will replace this shortly.
          </p>
        )}
      </>
    )
  }
  if (discarded) return <Sentence>Nothing was said in this recording, so it wasn't kept.</Sentence>
  // The one case with a retry, because another attempt can help here.
  if (failure) {
    return (
      <>
        <Sentence>{noSummaryText(failure)}</Sentence>
        <Button className="mt-3" onClick={onRetry}>
          Retry summary
        </Button>
      </>
    )
  }
  // A missing meeting ends here too if no failure was given, and gets the second sentence.
  return (
    <Sentence>
      {meeting?.summaryTooShort
        ? 'Not much was said in this recording — too little to summarize.'
        : 'No summary available for this meeting.'}
    </Sentence>
  )
}

function Sentence({ children }: { children: ReactNode }) {
  return <p className="text-read text-pretty text-muted">{children}</p>
}

function Actions({ actions }: { actions: string[] }) {
  // Without this, the heading would stand above an empty list.
  if (actions.length === 0) return null
  return (
    <section className="mt-6">
      <Label>Follow-up actions</Label>
      <ul className="list-disc space-y-1.5 pl-5 text-read text-ink marker:text-accent">
        {actions.map((action, position) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two actions can read the same
          <li key={position} className="wrap-anywhere">
            {action}
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * Takes a function, so the parent doesn't have to build the markdown each time it draws.
 */
function CopyButton({ getText }: { getText: () => string }) {
  const [isCopied, copy, hasFailed] = useCopy(getText, { shownMs: COPY_FEEDBACK_MS })
  return (
    <Button
      variant="quiet"
      title="Copy summary & action items as markdown"
      icon={isCopied ? <Check size={14} /> : <Copy size={14} />}
      className={classes(isCopied && 'text-accent', hasFailed && 'text-danger')}
      onClick={copy}
    >
      {isCopied ? 'Copied' : hasFailed ? "Couldn't copy" : 'Copy'}
    </Button>
  )
}
