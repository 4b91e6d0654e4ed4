// The live window, which is open during a recording. It has the user's notes, the transcript as it grows, and a button that ends
// the meeting. Afterwards it shows the summary.

import { ChevronDown, ChevronUp, Square, X } from 'lucide-react'
import { useEffect } from 'react'
import { useNow } from '../ui/behaviour/use-now.ts'
import { useVisible } from '../ui/behaviour/use-visible.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { Countdown } from '../ui/countdown.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { Lightbox } from '../ui/overlays/lightbox.tsx'
import { ActionCards } from './action-cards.tsx'
import { type Banner, bannersOf } from './banners.ts'
import { elapsedTime } from './elapsed-time.ts'
import { followNotes, keepSavingNotes } from './notes.ts'
import { NotesPad } from './notes-pad.tsx'
import { AnswerCard } from './questions/answer-card.tsx'
import { AskBox } from './questions/ask-box.tsx'
import { openQuestions } from './questions/asking.ts'
import {
  closeWindow,
  currentView,
  endMeeting,
  followRecording,
  hideWindow,
  keepGoing,
  useLive,
} from './recording.ts'
import { ReadingMark } from './screen/screen-switch.tsx'
import { followScreenText } from './screen/screen-text.ts'
import { SoundBars } from './sound-bars.tsx'
import { TranscriptCard } from './transcript-card.tsx'
import { toggleTranscript, useTranscriptView } from './transcript-view.ts'
import { WrapUp } from './wrap-up.tsx'
import { WRAPUP_STEPS, WrapUpSpinner } from './wrap-up-spinner.tsx'

const CLOSE_AFTER_MS = 800
const SECOND_MS = 1000

export function LiveWindow() {
  useEffect(followRecording, [])
  useEffect(keepSavingNotes, [])
  useEffect(followNotes, [])
  useEffect(followScreenText, [])
  const view = useLive(currentView)
  const endedId = useLive((state) => state.endedId)

  if (endedId) return <WrapUp key={endedId} id={endedId} onClose={closeWindow} />
  if (view === 'stopping') {
    return (
      <div className="drag-region flex h-full bg-surface">
        <WrapUpSpinner stepText={WRAPUP_STEPS[0]} />
      </div>
    )
  }
  if (view === 'failed') return <FailedStart />
  return view === 'none' ? <NoRecording /> : <Meeting />
}

function FailedStart() {
  const starting = useLive(({ live }) => live?.state.starting)
  return (
    <div className="flex h-full flex-col bg-surface">
      <header className="drag-region flex h-13 shrink-0 items-center px-4">
        <h1 className="truncate text-lg font-semibold text-ink">{starting?.title}</h1>
      </header>
      <div className="flex flex-1 flex-col items-center justify-center px-8 pb-13 text-center">
        <p className="text-lg font-medium text-ink">Recording didn't start</p>
        <p className="mt-1.5 max-w-80 text-balance text-muted select-text">{starting?.error}</p>
        <Button className="mt-5" onClick={closeWindow}>
          Close
        </Button>
      </div>
    </div>
  )
}

/**
 * The window closes by itself when nothing is recorded. A hidden window stays, because it may be waiting for the next meeting.
 */
function NoRecording() {
  const isVisible = useVisible()
  useEffect(() => {
    if (!isVisible) return
    const timer = setTimeout(closeWindow, CLOSE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [isVisible])
  return (
    <div className="drag-region flex h-full flex-col items-center justify-center gap-4 bg-surface">
      <p className="text-muted">No active recording.</p>
      <Button onClick={closeWindow}>Close</Button>
    </div>
  )
}

function Meeting() {
  const showTranscript = useTranscriptView(({ isShown }) => isShown)
  const sessionId = useLive(({ live }) => live?.state.session?.id)
  useEffect(() => void (sessionId && openQuestions(sessionId)), [sessionId])
  return (
    <div className="flex h-full flex-col bg-surface">
      <Header />
      <Notices />
      <NotesPad fills={!showTranscript} />
      {showTranscript && (
        <div className="flex min-h-28 flex-1 flex-col px-3">
          <TranscriptCard />
        </div>
      )}
      {/* In a small window, this part scrolls, so that the transcript, "End" and the field for questions stay visible. */}
      <div className="flex min-h-0 flex-col overflow-y-auto">
        <AnswerCard />
        <ActionCards />
      </div>
      <footer className="flex shrink-0 flex-wrap items-center justify-between gap-2 p-3">
        <TranscriptToggle isShown={showTranscript} />
        <EndButton />
        <AskBox />
      </footer>
      <Lightbox />
    </div>
  )
}

function Header() {
  const { session, starting } = useLive(({ live }) => live?.state) ?? {}
  const { isStopping, mayEnd } = useEnding()
  return (
    <header className="drag-region flex h-13 shrink-0 items-center gap-1 pr-2.5 pl-4">
      <h1 className="min-w-0 flex-1 truncate text-lg font-semibold text-ink">
        {session?.title ?? starting?.title ?? 'Starting…'}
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
        <span className="pr-1 pl-2 text-muted">Starting…</span>
      )}
      <Button variant="quiet" disabled={!mayEnd} onClick={endMeeting}>
        {isStopping ? 'Stopping…' : 'End'}
      </Button>
      <IconButton label="Close (keeps recording)" icon={<X size={16} />} onClick={hideWindow} />
    </header>
  )
}

function Elapsed({ startedAt }: { startedAt?: string }) {
  return elapsedTime(startedAt, useNow(SECOND_MS).getTime())
}

function useEnding() {
  const isStopping = useLive(({ stopping }) => stopping)
  const isStarting = useLive(({ live }) => !live?.state.session && live?.state.starting !== undefined)
  return { isStopping, mayEnd: !isStopping && !isStarting }
}

const TONES: Record<Banner['tone'], string> = {
  neutral: 'bg-ink/6 text-muted',
  accent: 'bg-accent/10 text-accent',
  danger: 'bg-danger/10 text-danger',
}

function Notices() {
  const { live, liveError, consentHint, heardAt } = useLive()
  const now = useNow(SECOND_MS).getTime()
  const banners = live ? bannersOf(live, consentHint, heardAt, now) : []
  return (
    <>
      {liveError && (
        <p role="alert" className="shrink-0 px-4 pb-2 text-danger">
          {liveError}
        </p>
      )}
      {banners.map(({ about, text, timeLeft, tone }) => (
        <div key={about} className={classes('flex shrink-0 items-center gap-3 px-4 py-2', TONES[tone])}>
          <p role="alert" className="min-w-0 flex-1 text-pretty">
            {text} {timeLeft && <Countdown>{timeLeft}</Countdown>}
          </p>
          {about === 'silence' && (
            <Button size="sm" variant="accent" onClick={keepGoing}>
              Keep recording
            </Button>
          )}
        </div>
      ))}
    </>
  )
}

function TranscriptToggle({ isShown }: { isShown: boolean }) {
  const heard = useLive(({ live }) => live?.segments.length ?? 0)
  const label = isShown ? 'Hide transcript' : 'Show transcript'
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
      Transcript
      {!isShown && <ReadingMark />}
      <Chevron size={14} className="text-faint" aria-hidden />
    </button>
  )
}

function EndButton() {
  const { isStopping, mayEnd } = useEnding()
  return (
    <button
      type="button"
      title={isStopping ? 'Stopping…' : 'End meeting'}
      aria-label="End meeting"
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
    </button>
  )
}
