// What the live window shows when a recording didn't start, and when nothing is recorded.

import { useEffect } from 'react'
import { shownTitle } from '../../src/shared/meetings/shown-title.ts'
import { useVisible } from '../ui/behaviour/use-visible.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { closeWindow, START_TEXTS, useLive } from './recording.ts'

const CLOSE_AFTER_MS = 800

const TEXTS = {
  en: { none: 'No active recording.', close: 'Close' },
  zh: { none: '现在没有录音。', close: '关闭' },
}

export function FailedStart() {
  const language = useLanguage()
  const { close } = TEXTS[language]
  const starting = useLive(({ live }) => live?.state.starting)
  return (
    <div className="flex h-full flex-col bg-surface">
      <header className="drag-region flex h-13 shrink-0 items-center px-4">
        <h1 className="truncate text-lg font-semibold text-ink">
          {starting && shownTitle(starting.title, language)}
        </h1>
      </header>
      <div className="flex flex-1 flex-col items-center justify-center px-8 pb-13 text-center">
        <p className="text-lg font-medium text-ink">{START_TEXTS[language].notStarted}</p>
        <p className="mt-1.5 max-w-80 text-balance text-muted select-text">{starting?.error}</p>
        <Button className="mt-5" onClick={closeWindow}>
          {close}
        </Button>
      </div>
    </div>
  )
}

/**
 * The window closes by itself when nothing is recorded. A hidden window stays, because it may be waiting for the next meeting.
 */
export function NoRecording() {
  const { none, close } = TEXTS[useLanguage()]
  const isVisible = useVisible()
  useEffect(() => {
    if (!isVisible) return
    const timer = setTimeout(closeWindow, CLOSE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [isVisible])
  return (
    <div className="drag-region flex h-full flex-col items-center justify-center gap-4 bg-surface">
      <p className="text-muted">{none}</p>
      <Button onClick={closeWindow}>{close}</Button>
    </div>
  )
}
