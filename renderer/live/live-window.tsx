// The live window, which is open during a recording. It has the user's notes, the transcript as it grows, and a button that ends
// the meeting. Afterwards it shows the summary.

import { ChevronDown, ChevronUp, Square, X } from 'lucide-react'
import { Suspense, useEffect } from 'react'
import { shownTitle } from '../../src/shared/meetings/shown-title.ts'
import { AfterDrawing } from '../app/after-drawing.tsx'
import { lateScreen } from '../app/late-screen.tsx'
import { whenDrawn } from '../app/when-drawn.ts'
import { useNow } from '../ui/behaviour/use-now.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { PlainButton } from '../ui/plain-button.tsx'
import { elapsedTime } from './elapsed-time.ts'
import { followNotes, keepSavingNotes } from './notes/notes.ts'
import { NotesPad } from './notes/notes-pad.tsx'
import { closeWindow, currentView, endMeeting, followRecording, hideWindow, useLive } from './recording.ts'
import { SoundBars } from './sound-bars.tsx'
import { TranscriptCard } from './transcript-card.tsx'
import { toggleTranscript, useTranscriptView } from './transcript-view.ts'

const SECOND_MS = 1000

/**
 * The header's button has the short word "End", while the round button in the footer has just an
 * icon and needs the full "End meeting" as its name.
 */
const TEXTS = {
  en: {
    starting: 'Starting…',
    stopping: 'Stopping…',
    end: 'End',
    endMeeting: 'End meeting',
    close: 'Close (keeps recording)',
    transcript: 'Transcript',
    show: 'Show transcript',
    hide: 'Hide transcript',
  },
  zh: {
    starting: '正在开始…',
    stopping: '正在结束…',
    end: '结束',
    endMeeting: '结束会议',
    close: '关闭窗口（继续录音）',
    transcript: '转写',
    show: '显示转写',
    hide: '隐藏转写',
  },
}

/**
 * These parts are imported dynamically, so the window can draw its notes and header without
 * waiting for their code.
 */
const BannerRows = lateScreen(async () => (await import('./banner-rows.tsx')).BannerRows)
const AnswerCard = lateScreen(async () => (await import('./questions/answer-card.tsx')).AnswerCard)
const ActionCards = lateScreen(async () => (await import('./suggested-actions/action-cards.tsx')).ActionCards)
const AskBox = lateScreen(async () => (await import('./questions/ask-box.tsx')).AskBox)
const ReadingMark = lateScreen(async () => (await import('./screen/screen-switch.tsx')).ReadingMark)
const FailedStart = lateScreen(async () => (await import('./no-meeting.tsx')).FailedStart)
const NoRecording = lateScreen(async () => (await import('./no-meeting.tsx')).NoRecording)
const WrapUpSpinner = lateScreen(async () => (await import('./wrap-up/wrap-up-spinner.tsx')).WrapUpSpinner)
const WrapUp = lateScreen(async () => (await import('./wrap-up/wrap-up.tsx')).WrapUp)

/** Loads the code for what follows when the meeting ends, so that nobody waits for it then. */
function fetchAhead(): void {
  // These are the two screens that View shows after "End": the spinner while the recording stops,
  // then the summary.
  WrapUpSpinner.fetchAhead()
  WrapUp.fetchAhead()
}

/**
 * The effects belong to the window and not to Meeting, so following the recording and saving the
 * notes go on while View changes from one screen to another. The Suspense has no fallback: it
 * draws nothing while something inside it suspends.
 */
export function LiveWindow() {
  useEffect(followRecording, [])
  useEffect(keepSavingNotes, [])
  useEffect(followNotes, [])
  useEffect(() => whenDrawn(fetchAhead), [])
  return (
    <Suspense>
      <View />
    </Suspense>
  )
}

function View() {
  const view = useLive(currentView)
  const endedId = useLive((state) => state.endedId)
  // Asked first, so an ended meeting shows its summary whatever the view says. The key gives
  // another meeting a fresh WrapUp without state from the last one.
  if (endedId) return <WrapUp key={endedId} id={endedId} onClose={closeWindow} />
  if (view === 'stopping') {
    return (
      <div className="drag-region flex h-full bg-surface">
        <WrapUpSpinner />
      </div>
    )
  }
  if (view === 'failed') return <FailedStart />
  // Whatever isn't handled above counts as a meeting, so one that is still starting already has
  // its notes pad; Header copes with the missing session.
  return view === 'none' ? <NoRecording /> : <Meeting />
}

/**
 * The notes take the free height when the transcript is hidden and share it otherwise. Parts
 * inside AfterDrawing can come later; the fallback around AskBox reserves a full row, so the
 * footer doesn't jump when the field appears.
 */
function Meeting() {
  const showTranscript = useTranscriptView(({ isShown }) => isShown)
  return (
    <div className="flex h-full flex-col bg-surface">
      <Header />
      <NotesPad fills={!showTranscript} />
      {showTranscript && (
        <div className="flex min-h-[25vh] flex-1 flex-col px-3">
          <TranscriptCard />
        </div>
      )}
      {/* Banners come and go while the user is writing, so they stand below the notes and the beginning of the transcript. */}
      <AfterDrawing>
        <BannerRows />
      </AfterDrawing>
      {/* In a small window, this part scrolls, so that the transcript, "End" and the field for questions stay visible. */}
      <div className="flex min-h-0 flex-col overflow-y-auto">
        <AfterDrawing>
          <AnswerCard />
          <ActionCards />
        </AfterDrawing>
      </div>
      <footer className="flex shrink-0 flex-wrap items-center justify-between gap-2 p-3">
        <TranscriptToggle isShown={showTranscript} />
        <EndButton />
        <AfterDrawing fallback={<div className="h-8.5 basis-full" />}>
          <AskBox />
        </AfterDrawing>
      </footer>
    </div>
  )
}

function Header() {
  const language = useLanguage()
  const texts = TEXTS[language]
  // Without a live update both are undefined, and the header reads "Starting…".
  const { session, starting } = useLive(({ live }) => live?.state) ?? {}
  const { isStopping, mayEnd } = useEnding()
  // The title of the running session wins over the one it was started with. An empty title still
  // goes to shownTitle, because just undefined counts as not known yet.
  const title = session?.title ?? starting?.title
  return (
    <header className="drag-region flex h-13 shrink-0 items-center gap-1 pr-2.5 pl-4">
      <h1 className="min-w-0 flex-1 truncate text-lg font-semibold text-ink">
        {title === undefined ? texts.starting : shownTitle(title, language)}
      </h1>
      {session ? (
        <span className="flex items-center gap-1.5 pr-1 pl-2 text-muted tabular-nums">
          <span
            aria-hidden
            className={classes(
              'size-1.75 rounded-full',
              session.health?.daemonLost ? 'bg-current' : 'animate-breathe bg-accent',
            )}
          />
          <Elapsed startedAt={session.startedAt} />
        </span>
      ) : (
        <span className="pr-1 pl-2 text-muted">{texts.starting}</span>
      )}
      <Button variant="quiet" disabled={!mayEnd} onClick={endMeeting}>
        {isStopping ? texts.stopping : texts.end}
      </Button>
      <IconButton label={texts.close} icon={<X size={16} />} onClick={hideWindow} />
    </header>
  )
}

/**
 * A component of its own, so that the tick of each second redraws this text and not the whole
 * header. A session without a start reads 00:00.
 */
function Elapsed({ startedAt }: { startedAt?: string }) {
  return elapsedTime(startedAt, useNow(SECOND_MS).getTime())
}

/**
 * Shared by the button in the header and the one in the footer, so both are enabled and disabled
 * together. Ending is barred while it is already under way, and while a meeting is starting but
 * has no session yet. Once the session is there, a leftover starting entry no longer matters.
 */
function useEnding() {
  const isStopping = useLive(({ stopping }) => stopping)
  // The selector answers with a boolean, so the many updates of a growing transcript don't redraw
  // the buttons unless the answer changes.
  const isStarting = useLive(({ live }) => !live?.state.session && live?.state.starting !== undefined)
  return { isStopping, mayEnd: !isStopping && !isStarting }
}

function TranscriptToggle({ isShown }: { isShown: boolean }) {
  // The number of lines, not the lines themselves: the toggle redraws when a line is added, not
  // when the text of one changes.
  const heard = useLive(({ live }) => live?.segments.length ?? 0)
  const { hide, show, transcript } = TEXTS[useLanguage()]
  // Names what a click will do, for the tooltip and for screen readers, as the visible word
  // "Transcript" is the same in both states.
  const label = isShown ? hide : show
  const Chevron = isShown ? ChevronDown : ChevronUp
  return (
    <button
      type="button"
      title={label}
      aria-label={label}
      aria-expanded={isShown}
      onClick={toggleTranscript}
      className="inline-flex h-8.5 items-center gap-2 rounded-full border border-line bg-card pr-2.5 pl-3.5 font-medium text-ink shadow-card transition-colors hover:bg-ink/4"
    >
      <SoundBars heard={heard} />
      {transcript}
      <AfterDrawing>
        <ReadingMark isTranscriptShown={isShown} />
      </AfterDrawing>
      <Chevron size={14} className="text-faint" aria-hidden />
    </button>
  )
}

function EndButton() {
  // Renamed to label, because endMeeting is also the imported function that the click calls.
  const { stopping, endMeeting: label } = TEXTS[useLanguage()]
  // While the meeting is stopping, the tooltip and the pulsing square show it, but the name for
  // screen readers stays "End meeting".
  const { isStopping, mayEnd } = useEnding()
  return (
    <PlainButton
      title={isStopping ? stopping : label}
      aria-label={label}
      disabled={!mayEnd}
      onClick={endMeeting}
      className="grid size-8.5 shrink-0 place-items-center rounded-full border border-line bg-card text-accent shadow-card transition-colors enabled:hover:bg-accent/10 disabled:opacity-45"
    >
      <Square
        size={12}
        fill="currentColor"
        className={classes(isStopping && 'animate-breathe')}
        aria-hidden
      />
    </PlainButton>
  )
}
