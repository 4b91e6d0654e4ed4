// The card that reminds the user to tell the other participants about the recording. It appears before a recording starts, or
// when another program has started one.

import { Cloud, Mic, Monitor, Square, X } from 'lucide-react'
import { type ComponentProps, useEffect, useRef, useState } from 'react'
import type { ConsentPayload, RecordingSource } from '../../src/shared/contract/recording.ts'
import { RECORD_KEYS } from '../../src/shared/global-keys.ts'
import { followState } from '../app/late-answers.ts'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { shortcut } from '../ui/shortcut.ts'

const SOURCE_LABEL: Record<RecordingSource, string> = {
  shortcut: `Started with ${shortcut(RECORD_KEYS)}`,
  popover: 'Started from the menu bar',
  setup: 'Started from Setup',
  banner: 'Started from the call banner',
  calendar: 'Started from your calendar',
  assistant: 'Started from Chat',
}
const EXTERNAL_LABEL = 'Started by an outside tool'

const FACTS = [
  { icon: Mic, text: 'Your microphone is captured' },
  { icon: Monitor, text: "The other side is captured from this Mac's audio" },
  { icon: Cloud, text: 'Speech is transcribed by a cloud service; notes stay on your disk' },
]

export function ConsentNoticeWindow() {
  const [payload, setPayload] = useState<ConsentPayload | null>(null)
  const [showings, setShowings] = useState(0)
  const [everyTime, setEveryTime] = useState(false)

  useEffect(() => {
    const show = (shown: ConsentPayload | null) => {
      setPayload(shown)
      setShowings((count) => count + 1)
      ombrel.settings.getRecordingConsent().then(
        ({ consentEveryTime }) => setEveryTime(consentEveryTime),
        () => {},
      )
    }
    return followState(ombrel.consent.info, ombrel.consent.onPayload, show)
  }, [])

  useKeys(payload, everyTime)
  if (!payload) return null
  return (
    <div className="h-full px-2.5 pt-2 pb-3.5">
      <article
        // With this role, screen readers read the whole card, and not only the button with the focus.
        role="alertdialog"
        aria-labelledby="title"
        aria-describedby="warning"
        className="drag-region relative flex h-full animate-appear flex-col rounded-xl bg-surface px-5 pt-4.5 pb-4 shadow-float"
      >
        <Header payload={payload} />
        <p id="warning" className="mt-3 text-pretty text-ink">
          {payload.mode === 'pending'
            ? 'Ombrel does not announce itself to the other participants. Let them know they are being recorded before you continue — in many places their consent is required by law.'
            : 'An outside tool asked Ombrel to record this meeting. Ombrel does not announce itself to the other participants — if you have not told them yet, say so now, or end the recording.'}
        </p>
        <ul className="mt-3 space-y-1.5 text-muted">
          {FACTS.map(({ icon: Icon, text }) => (
            <li key={text} className="flex items-center gap-2.5">
              <Icon size={14} className="shrink-0 text-faint" aria-hidden />
              <span className="text-balance">{text}</span>
            </li>
          ))}
        </ul>
        <div className="mt-auto">
          {payload.mode === 'pending' ? (
            <Pending everyTime={everyTime} onEveryTime={setEveryTime} />
          ) : (
            <External key={showings} sessionId={payload.sessionId} />
          )}
        </div>
      </article>
    </div>
  )
}

function decide(ok: boolean, options?: { everyTime: boolean }) {
  ombrel.consent.decide(ok, options).catch(() => {})
}

/** Enter confirms and Escape dismisses, wherever the focus is. */
function useKeys(payload: ConsentPayload | null, everyTime: boolean) {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (event.key === 'Escape') decide(false)
      // On a button, Enter already presses it and must not count twice.
      if (event.key !== 'Enter' || !payload || (event.target as Element).closest('button')) return
      if (payload.mode === 'pending') decide(true, { everyTime })
      else decide(true)
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [payload, everyTime])
}

function Header({ payload }: { payload: ConsentPayload }) {
  const isPending = payload.mode === 'pending'
  const source = isPending ? payload.source && SOURCE_LABEL[payload.source] : EXTERNAL_LABEL
  return (
    <header className="flex items-center gap-3">
      <span className="relative shrink-0">
        <BotAvatar size={36} />
        <span className="absolute -right-1 -bottom-1 grid size-5 place-items-center rounded-full border-2 border-surface bg-accent text-on-accent">
          <Mic size={10} aria-hidden />
        </span>
      </span>
      <div className="min-w-0">
        <h1 id="title" className="pr-7 text-lg font-semibold text-ink">
          {isPending ? 'Before you record, tell everyone' : 'Recording has started — tell everyone'}
        </h1>
        <p className="truncate text-sm text-muted">
          <em className="font-medium text-ink not-italic">{payload.title || 'Untitled meeting'}</em>
          {source && ` · ${source}`}
        </p>
      </div>
      <IconButton
        label={isPending ? 'Cancel' : 'Dismiss'}
        size="sm"
        icon={<X size={15} />}
        onClick={() => decide(false)}
        className="absolute top-3 right-3"
      />
    </header>
  )
}

function Pending({ everyTime, onEveryTime }: { everyTime: boolean; onEveryTime: (on: boolean) => void }) {
  return (
    <>
      <div className="flex justify-end gap-2">
        <Button onClick={() => decide(false)}>Not now</Button>
        <ConfirmButton icon={<Mic size={14} aria-hidden />} onClick={() => decide(true, { everyTime })}>
          I've told them — start
        </ConfirmButton>
      </div>
      <label className="no-drag mt-3 flex items-start gap-2 text-sm text-muted">
        <input
          type="checkbox"
          checked={everyTime}
          onChange={(event) => onEveryTime(event.target.checked)}
          className="mt-0.5 accent-ink"
        />
        Show this card before every recording (otherwise a short reminder appears in the live window)
      </label>
    </>
  )
}

function External({ sessionId }: { sessionId: string }) {
  const [busy, setBusy] = useState(false)
  const [endErr, setEndErr] = useState(false)

  async function endRecording() {
    setBusy(true)
    setEndErr(false)
    try {
      await ombrel.consent.endRecording(sessionId)
    } catch {
      setEndErr(true)
      setBusy(false)
    }
  }

  return (
    <>
      <div className="flex justify-end gap-2">
        <Button
          variant="danger"
          icon={<Square size={10} fill="currentColor" aria-hidden />}
          busy={busy}
          onClick={endRecording}
        >
          {busy ? 'Ending…' : endErr ? 'Try again' : 'End recording'}
        </Button>
        <ConfirmButton onClick={() => decide(true)}>I've told them</ConfirmButton>
      </div>
      {endErr && (
        <p role="alert" className="mt-2 text-right text-sm text-danger">
          Couldn't end it from here — use the live window.
        </p>
      )}
      <p className="mt-3 text-sm text-muted">Turn these notices off in Settings → Recording & consent.</p>
    </>
  )
}

/** The button that confirms. It gets the focus when the card opens. */
function ConfirmButton(props: ComponentProps<typeof Button>) {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => button.current?.focus(), [])
  return <Button ref={button} variant="accent" {...props} />
}
