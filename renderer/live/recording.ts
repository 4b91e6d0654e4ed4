// What the live window knows of the recording, and what the user can do about it.

import { create } from 'zustand'
import type { ActiveSession, LiveInterim, RecordingUpdate } from '../../src/shared/contract/recording.ts'
import { LANGS } from '../../src/shared/languages.ts'
import { followState } from '../app/late-answers.ts'
import { together } from '../app/subscriptions.ts'
import { ombrel } from '../ombrel.ts'
import { flushNotes, openNotes, useNotes } from './notes.ts'

const CONSENT_HINT_MS = 9000
const LANGUAGE_ERROR_MS = 4000

interface Live {
  /** The last state that the core told; null before the first. */
  live: RecordingUpdate | null
  /** What is being said right now, in whatever meeting. */
  interim: LiveInterim | null
  /** The meeting that was ended here, whose wrap-up shows. */
  endedId: string | null
  stopping: boolean
  liveError: string | null
  /** Notes that could not be saved, but that the user knows of: they don't keep the meeting from ending again. */
  knownUnsaved: string | null
  /** Reminds the user to tell the others of the recording. */
  consentHint: boolean
  /** The language of the selector: the session's own, until the user chooses one. */
  language: string
  isLanguageSettled: boolean
  /** When a line of the transcript last came or grew. */
  heardAt: number
}

export const useLive = create<Live>(() => ({
  live: null,
  interim: null,
  endedId: null,
  stopping: false,
  liveError: null,
  knownUnsaved: null,
  consentHint: false,
  language: LANGS[0]!.language,
  isLanguageSettled: false,
  heardAt: 0,
}))

type View = 'wrap-up' | 'stopping' | 'failed' | 'none' | 'live'

/** What the window shows. */
export function currentView({ live, endedId, stopping }: Live): View {
  if (endedId) return 'wrap-up'
  const { session, starting } = live?.state ?? {}
  if (session) return 'live'
  if (stopping) return 'stopping'
  if (starting?.error) return 'failed'
  return live && !starting ? 'none' : 'live'
}

/** Answers the function that ends it. */
export function followRecording(): () => void {
  return together(
    followState(stateNow, ombrel.recording.onUpdate, (live) => live && take(live)),
    ombrel.recording.onInterim((interim) => useLive.setState({ interim })),
    // The core repeats it while the recording goes on, so an end that failed is tried again.
    ombrel.recording.onAutoEnd(() => void (useLive.getState().endedId || end())),
  )
}

/** The core tells only changes. A page that was loaded in the middle of a meeting asks how things stand. */
async function stateNow(): Promise<RecordingUpdate | null> {
  const session = await ombrel.recording.active().catch(() => null)
  const starting = await ombrel.recording.starting().catch(() => null)
  const meeting = session && (await ombrel.meetings.get(session.id).catch(() => null))
  if (session) return { state: { recording: true, session }, segments: meeting?.segments ?? [] }
  if (starting) return { state: { recording: false, starting }, segments: [] }
  // A hidden window waits for the next meeting; one that is seen must not look as if it were recording.
  return document.visibilityState === 'visible' ? { state: { recording: false }, segments: [] } : null
}

function take(live: RecordingUpdate): void {
  const before = useLive.getState()
  const { session, starting } = live.state
  useLive.setState({ live })
  if (session?.id !== before.live?.state.session?.id) turnTo(session)
  // What failed for want of the local service can be tried again.
  if (isServiceLost(before.live) && !isServiceLost(live)) useLive.setState({ liveError: null })
  if (session) settleLanguage(session)
  if (lastWords(live) !== lastWords(before.live)) useLive.setState({ heardAt: Date.now() })
  // The notes of a meeting that ended stay in the pad, which goes on saving them, until another one begins.
  if (session || starting) openNotes(session?.id ?? null)
}

const isServiceLost = (live: RecordingUpdate | null) => live?.state.session?.health?.daemonLost === true

const lastWords = (live: RecordingUpdate | null) =>
  `${live?.segments.length ?? 0} ${live?.segments.at(-1)?.text ?? ''}`

function turnTo(session: ActiveSession | undefined): void {
  useLive.setState({ isLanguageSettled: false, consentHint: false, liveError: null, knownUnsaved: null })
  if (!session) return
  const { endedId } = useLive.getState()
  if (endedId && session.id !== endedId) {
    // Nobody can close its wrap-up any more, which would have brought it into the chat.
    ombrel.recording.wrapUpToChat(endedId, { staysHere: true }).catch(() => {})
    useLive.setState({ endedId: null })
  }
  void remindToTellOthers(session.id)
}

async function remindToTellOthers(sessionId: string): Promise<void> {
  const consent = await ombrel.settings.getRecordingConsent().catch(() => null)
  if (!consent?.consentNotice || !isCurrent(sessionId)) return
  useLive.setState({ consentHint: true })
  setTimeout(() => isCurrent(sessionId) && useLive.setState({ consentHint: false }), CONSENT_HINT_MS)
}

function settleLanguage({ language }: ActiveSession): void {
  if (useLive.getState().isLanguageSettled || !LANGS.some((known) => known.language === language)) return
  useLive.setState({ language, isLanguageSettled: true })
}

export async function changeLang(language: string): Promise<void> {
  const { language: before, live } = useLive.getState()
  const sessionId = live?.state.session?.id
  if (!sessionId) return
  useLive.setState({ language, isLanguageSettled: true })
  try {
    await ombrel.recording.setLanguage(sessionId, language)
  } catch {
    if (!isCurrent(sessionId)) return
    const liveError = `Couldn't switch to ${labelOf(language)} — still transcribing ${labelOf(before)}.`
    useLive.setState({ language: before, liveError })
    setTimeout(() => {
      if (useLive.getState().liveError === liveError) useLive.setState({ liveError: null })
    }, LANGUAGE_ERROR_MS)
  }
}

const labelOf = (language: string) => LANGS.find((known) => known.language === language)!.label
const isCurrent = (sessionId: string) => useLive.getState().live?.state.session?.id === sessionId

/** Ends the meeting and turns the window to its wrap-up. */
export async function end(): Promise<void> {
  if (useLive.getState().stopping) return
  useLive.setState({ stopping: true, liveError: null })
  useLive.setState({ ...(await stop()), stopping: false })
}

async function stop(): Promise<Partial<Live>> {
  if (!(await flushNotes())) {
    const { notes } = useNotes.getState()
    // Pressed again, End does end the meeting: the notes stay here and are saved as soon as that is possible.
    if (useLive.getState().knownUnsaved !== notes)
      return {
        knownUnsaved: notes,
        liveError: "Couldn't save your notes — copy them somewhere safe, then press End again to retry.",
      }
  }
  const session =
    useLive.getState().live?.state.session ?? (await ombrel.recording.active().catch(() => null))
  if (!session) {
    close()
    return {}
  }
  try {
    await ombrel.recording.stop(session.id)
    return { endedId: session.id }
  } catch {
    return { liveError: "Couldn't end the recording — try End again." }
  }
}

/** Ends the window with all that its page knows; the next meeting gets a fresh one. */
export function close(): void {
  ombrel.live.close().catch(() => {})
}

/** The recording goes on, and the window shows as it was when it comes back. */
export function hide(): void {
  ombrel.live.hide().catch(() => {})
}

/** Somebody is still there, though nobody speaks. */
export function keepGoing(): void {
  ombrel.recording.keepGoing().catch(() => {})
}
