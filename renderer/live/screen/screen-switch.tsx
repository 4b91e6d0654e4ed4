import { ScanText } from 'lucide-react'
import { useEffect } from 'react'
import { classes } from '../../ui/classes.ts'
import { Toggle } from '../../ui/fields/toggle.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Tooltip } from '../../ui/overlays/tooltip.tsx'
import { followScreenText, toggleScreen, useScreenText } from './screen-reading.ts'
import { explain, statusOf } from './screen-words.ts'

const TEXTS = {
  en: { label: 'Read the shared screen', short: 'Read screen' },
  zh: { label: '读取共享屏幕', short: '读屏幕' },
}

/** The switch that lets Ombrel read the text on the shared screen during this meeting. */
export function ScreenSwitch() {
  const language = useLanguage()
  const { label, short } = TEXTS[language]
  const { sessionId, screen, isBusy } = useScreenText()
  const isOn = screen?.on === true
  return (
    <Tooltip side="bottom" content={explain(screen, language)}>
      <div className="flex min-w-0 flex-1 items-center gap-1.5 pl-1 text-sm text-muted">
        <Toggle label={label} checked={isOn} onChange={toggleScreen} disabled={!sessionId || isBusy} />
        <ScanText size={14} className="shrink-0" aria-hidden />
        <span className={classes('shrink-0', isOn && 'font-medium text-ink')}>{short}</span>
        <span className="truncate text-faint tabular-nums">{statusOf(screen, language)}</span>
      </div>
    </Tooltip>
  )
}

/** Follows whether the screen is being read. While the transcript is hidden, this icon on its button shows that. */
export function ReadingMark({ isTranscriptShown }: { isTranscriptShown: boolean }) {
  const isOn = useScreenText(({ screen }) => screen?.on === true)
  useEffect(followScreenText, [])
  return isOn && !isTranscriptShown && <ScanText size={14} className="text-muted" aria-hidden />
}
