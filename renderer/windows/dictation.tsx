// The small bar at the bottom of the screen during a dictation. The core decides when it is shown, and for how long.

import { Check, Lock, Mic, TriangleAlert, X } from 'lucide-react'
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { DictationOverlayState } from '../../src/shared/contract/dictation.ts'
import { excerpt } from '../../src/shared/text.ts'
import { followState } from '../app/late-answers.ts'
import { MODE_LABELS } from '../dictation/mode-labels.ts'
import { ombrel } from '../ombrel.ts'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { PlainButton } from '../ui/plain-button.tsx'
import { Waveform } from './waveform.tsx'

/**
 * Stands in until the core's first state arrives, so the bar draws nothing when the window has
 * just loaded.
 */
const HIDDEN: DictationOverlayState = { phase: 'hidden', mode: 'fix', locked: false, text: '' }

const TEXTS = {
  en: {
    inserted: 'Inserted',
    failed: 'Something went wrong',
    cancel: 'Cancel',
    working: 'Working on it',
    dictating: 'Dictating',
    handsFree: 'Hands-free',
    insert: 'Insert',
  },
  zh: {
    inserted: '已输入',
    failed: '出了点问题',
    cancel: '取消',
    working: '正在处理',
    dictating: '正在听写',
    handsFree: '免按住',
    insert: '输入',
  },
}

/**
 * Returning null for `hidden` unmounts everything below, which also runs the cleanup in `Controls`
 * that makes the bar non-interactive again.
 */
export function DictationOverlay() {
  const state = useOverlayState()
  if (state.phase === 'hidden') return null
  return (
    <div className="flex h-full flex-col items-center justify-end gap-1.5 pb-2">
      <Pill {...state} />
    </div>
  )
}

/**
 * The effect gives `followState` both the call for the current state and the subscription to later
 * ones. What `followState` returns becomes the cleanup of the effect, and the empty dependency
 * list keeps it to one subscription per mount.
 */
function useOverlayState(): DictationOverlayState {
  const [state, setState] = useState(HIDDEN)
  useEffect(() => followState(ombrel.dictation.state, ombrel.dictation.onState, setState), [])
  return state
}

/**
 * A finished dictation replaces the controls with a `Result`. `||` makes an empty `message` fall
 * back to the standard text as well as a missing one; a notice has no such fallback.
 */
function Pill(state: DictationOverlayState) {
  const texts = TEXTS[useLanguage()]
  const { phase, message, text } = state
  switch (phase) {
    case 'success':
      return <Result icon={<Check size={14} className="text-success" />}>{message || texts.inserted}</Result>
    case 'notice':
      return (
        <Result icon={<Mic size={14} className="text-accent" />}>
          <span aria-hidden className="mr-2 inline-block size-1.5 rounded-full bg-accent align-middle" />
          {message}
        </Result>
      )
    case 'error':
      return (
        <Result isAlarming icon={<TriangleAlert size={14} className="text-warning" />}>
          {message || texts.failed}
        </Result>
      )
    // `starting`, `listening` and `processing` share this branch, so React keeps one `Controls`
    // instance through them and its entrance animation isn't repeated. `Controls` is the second
    // child whether or not the live line is there, so the first words don't remount it either.
    default:
      return (
        <>
          {phase === 'listening' && text.trim() && <LiveLine text={text} />}
          <Controls {...state} />
        </>
      )
  }
}

const PILL = 'rounded-full bg-card text-ink shadow-float'

/**
 * `role="status"` lets a screen reader announce the text, and the icon is hidden from it.
 * `isAlarming` changes just the animation; the colour comes with the icon.
 */
function Result({
  icon,
  isAlarming = false,
  children,
}: {
  icon: ReactNode
  isAlarming?: boolean
  children: ReactNode
}) {
  return (
    <p
      role="status"
      className={classes(
        PILL,
        'flex h-9 max-w-105 items-center gap-2 px-3.5',
        isAlarming ? 'animate-shake' : 'animate-appear',
      )}
    >
      <span aria-hidden className="shrink-0">
        {icon}
      </span>
      <span className="truncate">{children}</span>
    </p>
  )
}

/**
 * The middle part has a fixed width, so the bar keeps its size when the waveform gives way to the
 * dots. A mode without an entry in `MODE_LABELS` has no label and gets the narrower width.
 */
function Controls({ phase, mode, locked, text }: DictationOverlayState) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const label = MODE_LABELS[mode]?.[language]
  const isProcessing = phase === 'processing'
  // Decides the highlight of the insert button, not whether it works: before any words have come
  // the button can still be clicked, and it is disabled during processing alone. Text of nothing
  // but spaces doesn't count.
  const hasText = phase === 'listening' && text.trim() !== ''
  // When the bar disappears under the pointer, there is no "pointerleave" event.
  useEffect(() => () => setInteractive(false), [])
  return (
    <div
      className={classes(PILL, 'flex h-11 animate-appear items-center gap-1 px-1.5')}
      onPointerEnter={() => setInteractive(true)}
      onPointerLeave={() => setInteractive(false)}
    >
      <RoundButton label={texts.cancel} onClick={() => ombrel.dictation.cancel().catch(() => {})}>
        <X size={15} aria-hidden />
      </RoundButton>
      <div
        className={classes('flex items-center justify-center gap-2', label ? 'w-47' : 'w-33')}
        role="status"
        aria-label={isProcessing ? texts.working : texts.dictating}
      >
        {label && <span className="text-xs font-semibold tracking-wide text-muted uppercase">{label}</span>}
        {locked && <Lock size={12} className="text-muted" aria-label={texts.handsFree} />}
        {isProcessing ? (
          <ThinkingDots />
        ) : (
          <span className={classes(phase === 'starting' ? 'opacity-40' : 'text-accent')}>
            <Waveform live={phase === 'listening'} text={text} />
          </span>
        )}
      </div>
      <RoundButton
        label={texts.insert}
        disabled={isProcessing}
        isReady={hasText}
        onClick={() => ombrel.dictation.confirm().catch(() => {})}
      >
        <Check size={15} aria-hidden />
      </RoundButton>
    </div>
  )
}

/**
 * Nobody waits for the answer, and the empty `catch` keeps a failed call from becoming an
 * unhandled rejection.
 */
function setInteractive(interactive: boolean) {
  ombrel.dictation.setInteractive(interactive).catch(() => {})
}

/** A button that never takes the focus, because the dictated text is inserted into the field that has it. */
function RoundButton({
  label,
  isReady = false,
  disabled,
  onClick,
  children,
}: {
  label: string
  isReady?: boolean
  disabled?: boolean
  onClick: () => void
  children: ReactNode
}) {
  // Two things keep the focus where it is: `tabIndex` -1 takes the button out of the Tab order,
  // and preventing the default of `mousedown` stops a press from moving the focus. The click still
  // fires after that.
  return (
    <PlainButton
      tabIndex={-1}
      title={label}
      aria-label={label}
      disabled={disabled}
      onMouseDown={(event) => event.preventDefault()}
      onClick={onClick}
      className={classes(
        'grid size-8 shrink-0 place-items-center rounded-full transition-colors disabled:opacity-45',
        isReady ? 'bg-accent text-on-accent hover:bg-accent/88' : 'text-muted enabled:hover:bg-ink/8',
      )}
    >
      {children}
    </PlainButton>
  )
}

/**
 * The delays also serve as React keys, so they must differ from each other.
 */
const DOT_DELAYS_MS = [0, 160, 320]

function ThinkingDots() {
  return (
    <span aria-hidden className="flex h-7 items-center gap-1.5">
      {DOT_DELAYS_MS.map((delay) => (
        <span
          key={delay}
          className="size-1.5 animate-hop rounded-full bg-muted"
          style={{ animationDelay: `${delay}ms` }}
        />
      ))}
    </span>
  )
}

/**
 * Limits how much text is laid out and measured for one line. With 500 characters, the excerpt is
 * asked for from 340 to 500; with 90, `Math.max` turns -70 into 0 and the whole text is used.
 */
const TAIL_CHARS = 160
/**
 * Only the opacity of a mask matters, so the black isn't visible: the text fades in over the first
 * 32 pixels.
 */
const TAIL_FADE = 'linear-gradient(to right, transparent, #000 32px)'

/** The last words of the dictation, as many as fit into one line. */
function LiveLine({ text }: { text: string }) {
  const words = useRef<HTMLSpanElement>(null)
  // Set in a layout effect, before the browser paints, so a line that has just become too long
  // isn't shown without its fade first. A short text gets no mask, or its first letters would look
  // faded.
  const [isCut, setCut] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text has another width
  useLayoutEffect(() => {
    // `scrollWidth` of the line can't be used, because it doesn't include text that overflows at the beginning.
    const { offsetWidth, parentElement } = words.current!
    // Both widths are rounded to whole pixels, so one pixel of difference is tolerated. In a line
    // of 372 pixels, words of 373 count as fitting and words of 374 as cut.
    setCut(offsetWidth > parentElement!.clientWidth + 1)
  }, [text])
  // `justify-end` pins the newest words to the right edge, and what doesn't fit is clipped on the
  // left.
  return (
    <div className="max-w-100 animate-appear rounded-full bg-black/78 px-3.5 py-1 text-white">
      <p
        className="flex justify-end overflow-hidden whitespace-nowrap"
        style={isCut ? { maskImage: TAIL_FADE } : undefined}
      >
        <span ref={words}>{excerpt(text, Math.max(0, text.length - TAIL_CHARS), text.length)}</span>
      </p>
    </div>
  )
}
