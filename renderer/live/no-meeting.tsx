// What the live window shows when a recording didn't start, and when nothing is recorded.

import { useEffect, useState } from 'react'
import { shownTitle } from '../../src/shared/meetings/shown-title.ts'
import { CopyButton } from '../app/copy-button.tsx'
import { useVisible } from '../ui/behaviour/use-visible.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { openNotes, useNotes } from './notes/notes.ts'
import { NotesPad } from './notes/notes-pad.tsx'
import { earlyNotes } from './notes/unsaved-notes.ts'
import { closeWindow, START_TEXTS, useLive } from './recording.ts'

/**
 * Counted from the moment the window is visible without notes. Hiding it in between starts the
 * count afresh.
 */
const CLOSE_AFTER_MS = 800

const TEXTS = {
  en: {
    none: 'No active recording.',
    close: 'Close',
    waiting: 'Your notes wait for the next recording.',
  },
  zh: { none: '现在没有录音。', close: '关闭', waiting: '你的笔记会留给下一次录音。' },
}

/**
 * The title and the error come from the live state. Both places stay blank when that has no
 * `starting`, while the message and the button show regardless.
 */
export function FailedStart() {
  const language = useLanguage()
  const { close } = TEXTS[language]
  const starting = useLive(({ live }) => live?.state.starting)
  const hasNotes = useWaitingNotes()
  return (
    <div className="flex h-full flex-col bg-surface">
      <header className="drag-region flex h-13 shrink-0 items-center px-4">
        <h1 className="truncate text-lg font-semibold text-ink">
          {starting && shownTitle(starting.title, language)}
        </h1>
      </header>
      <div
        className={classes(
          'flex flex-col items-center justify-center px-8 text-center',
          hasNotes ? 'shrink-0 pb-6' : 'flex-1 pb-13',
        )}
      >
        <p className="text-lg font-medium text-ink">{START_TEXTS[language].notStarted}</p>
        <p className="mt-1.5 max-w-80 text-balance text-muted select-text">{starting?.error}</p>
        <Button className="mt-5" onClick={closeWindow}>
          {close}
        </Button>
      </div>
      {hasNotes && <WaitingNotes />}
    </div>
  )
}

/** Whether there were notes for a recording that didn't start when the view opened. They stay in their field, even when emptied. */
function useWaitingNotes(): boolean {
  // The function given to `useState` runs at the first render only, so emptying the field later
  // can't turn this to false and take the field away while the user is in it. Text of nothing but
  // spaces counts as no notes.
  const [hasNotes] = useState(() => earlyNotes().trim() !== '')
  useEffect(() => {
    // Turns the pad from any earlier meeting to none, which fills it with the early notes. Without
    // this the pad could still show the notes of the meeting before.
    if (hasNotes) openNotes(null)
  }, [hasNotes])
  return hasNotes
}

/**
 * The copy button reads the notes when they are asked for, so it gets the latest text without a
 * new render for every letter.
 */
function WaitingNotes() {
  const { waiting } = TEXTS[useLanguage()]
  return (
    <>
      <div className="flex shrink-0 items-center gap-2 border-t border-line py-1.5 pr-2.5 pl-4">
        <p className="min-w-0 flex-1 text-sm text-muted">{waiting}</p>
        <CopyButton size="sm" variant="quiet" getText={() => useNotes.getState().notes} />
      </div>
      <NotesPad fills />
    </>
  )
}

/**
 * The window closes by itself when nothing is recorded, unless it shows notes. A hidden window stays, because it may be waiting for
 * the next meeting.
 */
export function NoRecording() {
  const { none, close } = TEXTS[useLanguage()]
  const isVisible = useVisible()
  const hasNotes = useWaitingNotes()
  useEffect(() => {
    // Both values are dependencies of the effect, so a window that becomes visible later gets its
    // timer then.
    if (!isVisible || hasNotes) return
    const timer = setTimeout(closeWindow, CLOSE_AFTER_MS)
    // Stops the timer when the window is hidden or the view goes away, for instance because a
    // recording begins. Otherwise it would close a window that is in use again.
    return () => clearTimeout(timer)
  }, [isVisible, hasNotes])
  return (
    <div className="flex h-full flex-col bg-surface">
      <div
        className={classes(
          'drag-region flex flex-col items-center justify-center gap-4',
          hasNotes ? 'shrink-0 py-8' : 'flex-1',
        )}
      >
        <p className="text-muted">{none}</p>
        <Button onClick={closeWindow}>{close}</Button>
      </div>
      {hasNotes && <WaitingNotes />}
    </div>
  )
}
