/*
 * Draws the transcript column of the live window: a header with the controls, a row of hints, and
 * below them either the spoken lines or one status sentence. The outer card subscribes to the
 * language alone, while the inner component reads the live state, so new segments redraw the inner
 * part only. The larger parts come through dynamic imports and are drawn within `AfterDrawing`.
 */
import { useEffect } from 'react'
import { AfterDrawing } from '../app/after-drawing.tsx'
import { lateScreen } from '../app/late-screen.tsx'
import { whenDrawn } from '../app/when-drawn.ts'
import { useLanguage } from '../ui/language.ts'
import { START_TEXTS, useLive } from './recording.ts'

const TranscriptLines = lateScreen(async () => (await import('./transcript-lines.tsx')).TranscriptLines)
const ScreenSwitch = lateScreen(async () => (await import('./screen/screen-switch.tsx')).ScreenSwitch)
const LanguageChoice = lateScreen(async () => (await import('./language-choice.tsx')).LanguageChoice)
const ScreenHints = lateScreen(async () => (await import('./screen/screen-hints.tsx')).ScreenHints)

const TEXTS = {
  en: {
    title: 'Transcript',
    listening: 'Listening…',
  },
  zh: { title: '转写', listening: '正在听…' },
}

export function TranscriptCard() {
  const { title } = TEXTS[useLanguage()]
  // Asks once per mount for the code of the lines, before a first segment needs it.
  useEffect(() => whenDrawn(TranscriptLines.fetchAhead), [])
  return (
    <section
      aria-label={title}
      className="flex min-h-0 flex-1 flex-col overflow-hidden rounded-lg border border-line bg-card"
    >
      <header className="flex h-8.5 shrink-0 items-center gap-2 border-b border-line px-1.5">
        <AfterDrawing>
          <ScreenSwitch />
          <LanguageChoice />
        </AfterDrawing>
      </header>
      <AfterDrawing>
        <ScreenHints />
      </AfterDrawing>
      <Transcript />
    </section>
  )
}

function Transcript() {
  const language = useLanguage()
  const live = useLive((state) => state.live)
  const { session, starting } = live?.state ?? {}
  // The session's id is the key, so another session mounts a new list instead of reusing the old
  // one's state.
  if (live && session && live.segments.length > 0) {
    return (
      <AfterDrawing fallback={<div className="flex-1" />}>
        <TranscriptLines key={session.id} segments={live.segments} />
      </AfterDrawing>
    )
  }
  // Without a session, the note of a running start goes before the general preparing text. No live
  // state at all gives the listening text.
  return (
    <p role="status" className="px-3.5 py-3 text-balance text-faint">
      {!session && starting ? (starting.note ?? START_TEXTS[language].preparing) : TEXTS[language].listening}
    </p>
  )
}
