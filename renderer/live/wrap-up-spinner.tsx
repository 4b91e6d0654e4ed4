/*
 * Draws the waiting view of a wrap-up. It keeps no state and no timer: the text moves on only when
 * the parent passes another `stepText`, and the movement of the ring and the dots is left to CSS.
 */
import { Sparkles } from 'lucide-react'
import { BotAvatar } from '../avatar/bot-avatar.tsx'

/**
 * The parent walks through these by index, so their order is the order on screen, and the first
 * one is also the default.
 */
export const WRAPUP_STEPS = [
  'She’s reading the transcript',
  'Summarizing what was said',
  'Pulling out your action items',
  'Committing it to memory',
] as const

/**
 * Each dot starts 150 ms after the one before. The delays are React keys too, so no two may be
 * equal.
 */
const DOT_DELAYS_MS = [0, 150, 300]

/** Shown while the summary is being written. `stepText` says what Ombrel is doing. */
export function WrapUpSpinner({ stepText = WRAPUP_STEPS[0] }: { stepText?: string }) {
  return (
    <div className="flex flex-1 flex-col items-center justify-center px-8 py-10 text-center">
      <div className="relative grid size-24 place-items-center rounded-full bg-accent/8">
        <span aria-hidden className="absolute inset-1 animate-breathe rounded-full bg-accent/10" />
        <BotAvatar size={56} className="relative" />
        <span className="absolute right-1.5 bottom-1.5 grid size-6 place-items-center rounded-full bg-accent text-on-accent">
          <Sparkles size={13} aria-hidden />
        </span>
      </div>
      <h2 className="mt-6 text-lg font-semibold text-ink">Ombrel is wrapping up your meeting…</h2>
      <p className="mt-1 text-muted">{stepText}</p>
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
