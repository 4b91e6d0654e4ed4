/*
 * Switches between two states according to the live session in the app store: a start button while
 * nothing records, or the recording pill with a stop button while something does. Starting only
 * opens the setup dialog, whereas stopping acts directly on the session that was passed down. Once
 * the store reports a recording, the bar changes over by itself.
 */
import { Square } from 'lucide-react'
import type { ActiveSession } from '../../src/shared/contract/recording.ts'
import { RECORD_KEYS } from '../../src/shared/global-keys.ts'
import { GlobalKeyCap } from '../app/global-keys.tsx'
import { useStartButton } from '../app/recording/starting.ts'
import { useStop } from '../app/recording/use-stop.ts'
import { useApp } from '../app/store.ts'
import { Button } from '../ui/button.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { RecordingPill } from './recording-pill.tsx'

const TEXTS = {
  en: { start: 'Start meeting notes', open: 'Open the live window', stop: 'Stop recording' },
  zh: { start: '开始记录会议', open: '打开会议窗口', stop: '结束录音' },
}

/** The button that starts a recording, or the recording that is running with a button to stop it. */
export function TopBar() {
  // Gives undefined both when there is no live state and when it isn't recording, so either case
  // shows the start button.
  const session = useApp(({ live }) => (live?.state.recording ? live.state.session : undefined))
  return (
    <div className="flex shrink-0 items-center gap-2">
      {session ? <Running session={session} /> : <Start />}
    </div>
  )
}

function Running({ session }: { session: ActiveSession }) {
  const texts = TEXTS[useLanguage()]
  const { stop, isStopping } = useStop(session.id)
  return (
    <>
      <RecordingPill title={texts.open} />
      <IconButton
        label={texts.stop}
        icon={<Square size={13} fill="currentColor" />}
        disabled={isStopping}
        onClick={stop}
      />
    </>
  )
}

function Start() {
  const { start } = TEXTS[useLanguage()]
  // These props are spread before `onClick`, so a press opens the setup dialog whatever handler
  // they might contain.
  const startButton = useStartButton(start)
  const setSetupOpen = useApp((app) => app.setSetupOpen)
  return (
    <>
      <span className="flex max-sm:hidden">
        <GlobalKeyCap keys={RECORD_KEYS} />
      </span>
      <Button
        variant="primary"
        icon={<span className="size-2 rounded-full bg-accent" />}
        {...startButton}
        onClick={() => setSetupOpen(true)}
      >
        {start}
      </Button>
    </>
  )
}
