/*
 * Draws a round button with a dot and a label, whose look depends on the live state in the app
 * store. While the recording is intact it has the accent colour and a breathing dot; once lost, it
 * turns muted, the dot stands still and the label changes.
 */
import { RECORDING_LOST } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'

const RECORDING = {
  en: 'Recording',
  zh: '正在录音',
}

/** Shows that a meeting is being recorded, and opens the live window when it is clicked. */
export function RecordingPill({ title }: { title: string }) {
  // With no live state, session or health this is undefined, which counts as not lost.
  const isLost = useApp(({ live }) => live?.state.session?.health?.daemonLost)
  const language = useLanguage()
  return (
    <button
      type="button"
      title={title}
      onClick={() => void ombrel.live.open()}
      className={classes(
        'flex h-7.5 shrink-0 items-center gap-2 rounded-full px-3 font-medium transition-colors',
        isLost ? 'bg-ink/6 text-muted hover:bg-ink/10' : 'bg-accent/12 text-accent hover:bg-accent/20',
      )}
    >
      <span className={classes('size-2 rounded-full bg-current', !isLost && 'animate-breathe')} />
      {(isLost ? RECORDING_LOST : RECORDING)[language]}
    </button>
  )
}
