// The banners of the live window, and what has gone wrong with the recording.

import { textIn } from '../../src/shared/interface-language.ts'
import { useNow } from '../ui/behaviour/use-now.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { Countdown } from '../ui/countdown.tsx'
import { useLanguage } from '../ui/language.ts'
import { type Banner, bannersOf } from './banners.ts'
import { keepGoing, useLive } from './recording.ts'

const SECOND_MS = 1000

/**
 * Typed by the tones of Banner, so a new tone without classes here fails the type check.
 */
const TONES: Record<Banner['tone'], string> = {
  neutral: 'bg-ink/6 text-muted',
  accent: 'bg-accent/10 text-accent',
  danger: 'bg-danger/10 text-danger',
}

/**
 * An error of the recording is shown even when there is no live update, whereas banners need one.
 * Rows are keyed by what they are about, which bannersOf uses at most once, so a row stays the
 * same element while its countdown changes.
 */
export function BannerRows() {
  const { live, liveError, consentHint, heardAt } = useLive()
  const language = useLanguage()
  // Time alone can change the banners: the countdown runs down, and the early checks for missing
  // sound or captions come due without any new update.
  const now = useNow(SECOND_MS).getTime()
  const banners = live ? bannersOf(live, consentHint, heardAt, now, language) : []
  return (
    <>
      {liveError && (
        <p role="alert" className="shrink-0 px-4 pt-3 text-danger">
          {liveError}
        </p>
      )}
      {banners.map(({ about, text, timeLeft, tone }) => (
        <div
          key={about}
          className={classes('mx-3 mt-3 flex shrink-0 items-center gap-3 rounded-lg px-3 py-2', TONES[tone])}
        >
          <p role="alert" className="min-w-0 flex-1 text-pretty">
            {text} {timeLeft && <Countdown>{timeLeft}</Countdown>}
          </p>
          {about === 'silence' && (
            <Button size="sm" variant="accent" onClick={keepGoing}>
              {textIn(language, { en: 'Keep recording', zh: '继续录音' })}
            </Button>
          )}
        </div>
      ))}
    </>
  )
}
