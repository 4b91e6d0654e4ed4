/*
 * Draws the waiting view of a wrap-up in the user's language. The parent only counts: it passes a
 * growing `step`, and the list of the current language turns that number into a text. No timer or
 * state is kept here.
 */
import { Sparkles } from 'lucide-react'
import { textIn } from '../../../src/shared/interface-language.ts'
import { BotAvatar } from '../../avatar/bot-avatar.tsx'
import { useLanguage } from '../../ui/language.ts'

/**
 * Both languages list the same four steps in the same order, so a change of language during the
 * wait keeps the position. A step added to one belongs in the other as well.
 */
const WRAPUP_STEPS = {
  en: [
    'She’s reading the transcript',
    'Summarizing what was said',
    'Pulling out your action items',
    'Committing it to memory',
  ],
  zh: ['正在读转写', '正在总结会上说的', '正在整理你的行动项', '正在记住要点'],
}

/**
 * The dots bounce one after the other, 150 ms apart. Each delay is also its dot's React key, so
 * they must differ.
 */
const DOT_DELAYS_MS = [0, 150, 300]

/** Shown while the summary is being written. `step` counts what Ombrel does one after the other. */
export function WrapUpSpinner({ step = 0 }: { step?: number }) {
  const language = useLanguage()
  // The remainder is taken from this list's own length, so the parent needn't know it: step 5 of
  // four texts shows index 1. Steps must be whole numbers from 0 up, since a negative one can find
  // no text.
  const steps = WRAPUP_STEPS[language]
  return (
    <div className="flex flex-1 flex-col items-center justify-center px-8 py-10 text-center">
      <div className="relative grid size-24 place-items-center rounded-full bg-accent/8">
        <span aria-hidden className="absolute inset-1 animate-breathe rounded-full bg-accent/10" />
        <BotAvatar size={56} className="relative" />
        <span className="absolute right-1.5 bottom-1.5 grid size-6 place-items-center rounded-full bg-accent text-on-accent">
          <Sparkles size={13} aria-hidden />
        </span>
      </div>
      <h2 className="mt-6 text-lg font-semibold text-ink">
        {textIn(language, { en: 'Ombrel is wrapping up your meeting…', zh: 'Ombrel 正在整理这场会议…' })}
      </h2>
      <p className="mt-1 text-muted">{steps[step % steps.length]}</p>
      <div aria-hidden className="mt-5 flex gap-1.5">
        {DOT_DELAYS_MS.map((delay) => (
          <span
            key={delay}
            className="size-1.5 animate-bounce rounded-full bg-accent/70"
            style={{ animationDelay: `${delay}ms` }}
          />
        ))}
      </div>
    </div>
  )
}
