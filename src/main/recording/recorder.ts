// What is being recorded. A recording has one record here, from its start, or from the first poll that finds it, until
// it is over. What other modules know about it or do for it ends with it, so no module has to notice the end by itself.
// Nothing is stored: after a restart, the first poll learns from the local service what is being recorded.

import { join } from 'node:path'
import type { ActiveSession } from '../../shared/contract/recording.ts'
import { flushSoon } from '../foundation/atomic-write.ts'
import { createHook, type Hook } from '../foundation/hook.ts'
import { entriesOf } from '../foundation/read-folder.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { markRecordedHere } from '../meetings/recorded-here.ts'
import {
  getActiveSession,
  markServiceLost,
  markSessionEnded,
  markSessionStarted,
} from '../service/active-session.ts'

const LATE_START_MS = 90_000

export interface Recording {
  readonly id: string
  title: string
  startedAt?: string
  isStartedHere: boolean
  /** The microphone could not be opened at the start. */
  hasMicFailed: boolean
  /** A poll has found it running. */
  wasSeenRunning: boolean
  /** The user has asked for the end, so it is not reported as unexpected. */
  isStopRequested: boolean
  /** The user's own assistant in Ombrel has ended it. The user has asked for that and needs no notice. */
  isEndedByAssistant: boolean
  /** Its folder says that this computer records it. The folder may appear only after the start. */
  isMarkedHere: boolean
  /** Whatever runs only while this is recorded ends here. The reason is given when the local service can't tell it. */
  readonly ended: Hook<[knownReason?: 'daemon_lost']>
}

/** The last start to which the local service gave no answer. The recording may have begun all the same. */
let unansweredStart: { title: string; at: number } | null = null
let current: Recording | null = null
/** The latest record of each recording. The local service may list one again that seemed to be over. */
const records = new Map<string, Recording>()

/** Asks for a poll at once, whose result is pushed to the windows even when it looks the same as before. */
export const pollWanted = createHook()

export const recorder = {
  beginStart(): void {
    setRunningWork({ isStartInFlight: true })
  },
  startAnswered(): void {
    unansweredStart = null
  },
  startUnanswered(title: string): void {
    unansweredStart = { title, at: Date.now() }
  },
  endStart(): void {
    setRunningWork({ isStartInFlight: false })
  },

  /** The local service is recording a session that was started here. */
  begin(
    session: Pick<ActiveSession, 'id' | 'title' | 'language' | 'systemAudioOk'>,
    { hasMicFailed = false } = {},
  ): void {
    markSessionStarted(session)
    Object.assign(recorder.follow(session), { isStartedHere: true, hasMicFailed, isStopRequested: false })
  },
  /**
   * Returns true when this recording belongs to the last start that got no answer. From then on it counts as started
   * here.
   */
  claimLateStart(recording: Recording): boolean {
    if (!unansweredStart || Date.now() - unansweredStart.at >= LATE_START_MS) return false
    if (unansweredStart.title.trim() !== recording.title.trim()) return false
    recording.isStartedHere = true
    unansweredStart = null
    return true
  },

  current: (): Recording | null => current,
  /** Asks the local service which meeting is being recorded, and returns it under its present name. */
  async running(): Promise<ActiveSession | null> {
    const session = await getActiveSession()
    return session && { ...session, title: titleOf(session) }
  },
  /** This session is being recorded. Any other recording is over. */
  follow(session: Pick<ActiveSession, 'id' | 'title' | 'startedAt'>): Recording {
    const { id, startedAt } = session
    if (current?.id !== id) {
      recorder.leave()
      current = recordOf(id)
      setRunningWork({ isRecording: true })
    }
    current.isMarkedHere ||= markRecordedHere(folderForId(id))
    return Object.assign(current, { title: titleOf(session), startedAt })
  },
  /** Nothing is being recorded any more. */
  leave(knownReason?: 'daemon_lost'): void {
    const last = current
    current = null
    setRunningWork({ isRecording: false })
    if (!last) return
    flushFiles(folderForId(last.id))
    // If the local service lists the session again, it begins afresh. What is known about this time goes with `last`.
    records.set(last.id, { ...last, ended: createHook() })
    last.ended.emit(knownReason)
  },

  /** The local service has not answered for so long that whatever it was recording counts as ended. */
  giveUp(): void {
    markServiceLost()
    recorder.leave('daemon_lost')
  },

  requestStop(id: string): void {
    recordOf(id).isStopRequested = true
  },
  stopFailed(id: string): void {
    recordOf(id).isStopRequested = false
  },
  end(id: string): void {
    markSessionEnded(id)
    if (current?.id === id) recorder.leave()
  },
  endedByAssistant(id: string): void {
    recordOf(id).isEndedByAssistant = true
  },
  wasSeenRunning: (id: string): boolean => recordOf(id).wasSeenRunning,
}

/** Another program has written the transcript, and may have left it in the memory of the system. A power cut would then take it. */
function flushFiles(folder: string): void {
  for (const { name } of entriesOf(folder)) flushSoon(join(folder, name))
}

/** The user may have renamed the meeting, while the local service goes on listing the old name. */
function titleOf({ id, title }: Pick<ActiveSession, 'id' | 'title'>): string {
  return readSession(folderForId(id))?.title || title
}

function recordOf(id: string): Recording {
  const known = records.get(id)
  if (known) return known
  const record: Recording = {
    id,
    title: '',
    isStartedHere: false,
    hasMicFailed: false,
    wasSeenRunning: false,
    isStopRequested: false,
    isEndedByAssistant: false,
    isMarkedHere: false,
    ended: createHook(),
  }
  records.set(id, record)
  return record
}

/** Keeps what a module knows about a recording, for as long as anybody deals with that recording. */
export function perRecording<Knowledge>(
  begin: (recording: Recording) => Knowledge,
): (recording: Recording) => Knowledge {
  const known = new WeakMap<Recording, Knowledge>()
  return (recording) => {
    if (!known.has(recording)) known.set(recording, begin(recording))
    return known.get(recording) as Knowledge
  }
}
