// The live window's state of the recording, and the actions of its buttons, such as ending the meeting.

import { create } from 'zustand'
import type { ActiveSession, LiveInterim, RecordingUpdate } from '../../src/shared/contract/recording.ts'
import { followState } from '../app/late-answers.ts'
import { together } from '../app/subscriptions.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { flushNotes, openNotes, useNotes } from './notes/notes.ts'

const CONSENT_HINT_MS = 9000

interface Live {
  /** The last state that the core has sent; null until the first one comes. */
  live: RecordingUpdate | null
  /** The sentences that are being spoken right now. Check their `sessionId`, because they may belong to an earlier meeting. */
  interim: LiveInterim | null
  /** The meeting that has ended and whose summary is shown. */
  endedId: string | null
  stopping: boolean
  liveError: string | null
  /** Notes that could not be saved, after the user was told so. They don't keep the meeting from ending a second time. */
  knownUnsaved: string | null
  /** Whether to remind the user to tell the others about the recording. */
  consentHint: boolean
  /** When the transcript last changed. */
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
  heardAt: 0,
}))

/** What the window says while a recording starts, and when it could not start. */
export const START_TEXTS = {
  en: { preparing: 'Getting the recorder ready…', notStarted: "Recording didn't start" },
  zh: { preparing: '正在准备录音程序…', notStarted: '录音没能开始' },
}

type View = 'wrap-up' | 'stopping' | 'failed' | 'none' | 'live'

/** Returns which view the window shows. */
export function currentView({ live, endedId, stopping }: Live): View {
  if (endedId) return 'wrap-up'
  const { session, starting } = live?.state ?? {}
  if (session) return 'live'
  if (stopping) return 'stopping'
  if (starting?.error) return 'failed'
  return live && !starting ? 'none' : 'live'
}

/** Keeps the state up to date. Returns a function that stops this. */
export function followRecording(): () => void {
  return together(
    followState(stateNow, ombrel.recording.onUpdate, (live) => live && takeUpdate(live)),
    ombrel.recording.onInterim((interim) => useLive.setState({ interim })),
    // The core repeats this event while the recording goes on, so a failed attempt to end it is repeated too.
    ombrel.recording.onAutoEnd(() => void (useLive.getState().endedId || endMeeting())),
    ombrel.live.onLeave(leave),
  )
}

/**
 * Asks for the current state. The core pushes only changes, and a page may be loaded during a meeting, or while one starts: the
 * local service is busy then, and can take a while to say what it is recording.
 */
async function stateNow(): Promise<RecordingUpdate | null> {
  const starting = await ombrel.recording.starting().catch(() => null)
  if (starting) return { state: { recording: false, starting }, segments: [] }
  const session = await ombrel.recording.active().catch(() => null)
  const meeting = session && (await ombrel.meetings.get(session.id).catch(() => null))
  if (session) return { state: { recording: true, session }, segments: meeting?.segments ?? [] }
  // Without a state, the window looks as if a recording were starting. That is right only for a hidden window, which waits for
  // the next meeting.
  return document.visibilityState === 'visible' ? { state: { recording: false }, segments: [] } : null
}

function takeUpdate(live: RecordingUpdate): void {
  const before = useLive.getState()
  const { session, starting } = live.state
  useLive.setState({ live })
  if (session?.id !== before.live?.state.session?.id) switchTo(session)
  // The local service is back, so an error that it has caused no longer counts.
  if (isServiceLost(before.live) && !isServiceLost(live)) useLive.setState({ liveError: null })
  if (lastWords(live) !== lastWords(before.live)) useLive.setState({ heardAt: Date.now() })
  // After the end of a meeting its notes stay open, so that unsaved ones can still be saved, until another one begins.
  if (session || starting) openNotes(session?.id ?? null)
}

const isServiceLost = (live: RecordingUpdate | null) => live?.state.session?.health?.daemonLost === true

const lastWords = (live: RecordingUpdate | null) =>
  `${live?.segments.length ?? 0} ${live?.segments.at(-1)?.text ?? ''}`

function switchTo(session: ActiveSession | undefined): void {
  useLive.setState({ consentHint: false, liveError: null, knownUnsaved: null })
  if (!session) return
  const { endedId } = useLive.getState()
  if (endedId && session.id !== endedId) {
    // The new meeting replaces the summary before the user could close it.
    keepInChat(endedId)
    useLive.setState({ endedId: null })
  }
  void remindToTellOthers(session.id)
}

/** Adds the summary of a meeting to the chat, as closing it does, but leaves the user where they are. */
function keepInChat(endedId: string): void {
  ombrel.recording.wrapUpToChat(endedId, { staysHere: true }).catch(() => {})
}

async function leave(): Promise<void> {
  await ending
  const { endedId } = useLive.getState()
  if (endedId) keepInChat(endedId)
  closeWindow()
}

async function remindToTellOthers(sessionId: string): Promise<void> {
  const consent = await ombrel.settings.getRecordingConsent().catch(() => null)
  if (!consent?.consentNotice || !isCurrent(sessionId)) return
  useLive.setState({ consentHint: true })
  setTimeout(() => isCurrent(sessionId) && useLive.setState({ consentHint: false }), CONSENT_HINT_MS)
}

/** Whether this meeting is still being recorded. */
export const isCurrent = (sessionId: string) => useLive.getState().live?.state.session?.id === sessionId

let ending = Promise.resolve()

/** Ends the meeting and then shows its summary. */
export function endMeeting(): Promise<void> {
  if (!useLive.getState().stopping) ending = end()
  return ending
}

async function end(): Promise<void> {
  useLive.setState({ stopping: true, liveError: null })
  useLive.setState({ ...(await stop()), stopping: false })
}

const FAILURES = {
  en: {
    notes: "Couldn't save your notes — copy them somewhere safe, then press End again to retry.",
    end: "Couldn't end the recording — try End again.",
  },
  zh: {
    notes: '没能保存你的笔记——先复制到别处，再按一次「结束」重试。',
    end: '没能结束录音——再按一次「结束」。',
  },
}

async function stop(): Promise<Partial<Live>> {
  if (!(await flushNotes())) {
    const { notes } = useNotes.getState()
    // A second press on "End" does end the meeting. The notes stay here and are saved as soon as that is possible.
    if (useLive.getState().knownUnsaved !== notes)
      return {
        knownUnsaved: notes,
        liveError: FAILURES[languageNow()].notes,
      }
  }
  const { live } = useLive.getState()
  const { session, starting } = (live?.state.session ? live : await stateNow())?.state ?? {}
  if (!session) {
    // What is only starting can't be ended yet, and without the window it would go on unseen.
    if (!starting) closeWindow()
    return {}
  }
  try {
    await ombrel.recording.stop(session.id)
    return { endedId: session.id }
  } catch {
    return { liveError: FAILURES[languageNow()].end }
  }
}

/** Closes the window for good. The next meeting gets a new one. */
export function closeWindow(): void {
  ombrel.live.close().catch(() => {})
}

/** Hides the window while the recording goes on. When it is shown again, it is as it was. */
export function hideWindow(): void {
  ombrel.live.hide().catch(() => {})
}

/** Tells the core not to end the meeting although nobody has spoken for long. */
export function keepGoing(): void {
  ombrel.recording.keepGoing().catch(() => {})
}
