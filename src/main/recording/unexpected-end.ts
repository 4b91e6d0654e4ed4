// A recording that ends without a stop from here was ended by somebody else, by silence or by a fault. The user is told
// which, and the meeting gets its minutes in every case.

import type { RecordingNotice } from '../../shared/contract/recording.ts'
import { isAutoSilenceEnd, isCleanEnd } from '../../shared/meetings/meeting-status.ts'
import { delay } from '../foundation/delay.ts'
import { SITE_URL } from '../foundation/network/addresses.ts'
import { RecentIds } from '../foundation/recent-ids.ts'
import { reportError } from '../gateway/error-reports.ts'
import {
  closeSessionOnDisk,
  folderForId,
  readSession,
  reopenSessionOnDisk,
} from '../meetings/meeting-folders.ts'
import { clearSummaryPending } from '../minutes/pending.ts'
import { getActiveSession, isListed, markSessionEnded } from '../service/active-session.ts'
import { currentHealthWatch, dropHealthWatch, type HealthWatch, keepRecord } from './health-watch.ts'
import { tellAboutRecording } from './notices.ts'
import { recorder } from './recorder.ts'
import { tellSilentEnd } from './silence-cards.ts'
import { queueSummary } from './summary-queue.ts'

const END_JUDGE_POLL_MS = 500
const END_JUDGE_MAX_MS = 15_000

/** Sessions whose record was closed here because the service was lost. */
const closedAsLost = new RecentIds()

/** Sessions that the assistant of this application has ended. */
const appAssistantEnded = new RecentIds()

/** The assistant is about to end a session, by its id or as the "latest" one: its user knows. */
export async function markAppAssistantEnd(sessionId?: string): Promise<void> {
  const isNamed = sessionId && sessionId !== 'latest'
  const id = isNamed ? sessionId : (await getActiveSession())?.id
  if (id) appAssistantEnded.add(id)
}

/** The watched session is gone. `knownReason` is for a service that can't say why any more. */
export function handleUnexpectedEnd(knownReason?: 'daemon_lost'): void {
  const watch = dropHealthWatch()
  if (!watch || recorder.isStopRequested(watch.sessionId)) return
  void judgeEnd(watch, knownReason)
}

async function judgeEnd(watch: HealthWatch, knownReason?: 'daemon_lost'): Promise<void> {
  const { sessionId } = watch
  const reason = knownReason ?? (await writtenReason(sessionId))
  // A service that was started again may take a while to list the session that it goes on recording.
  if (!knownReason && isListed(sessionId)) return
  // The service that should have closed the record is gone, or came back without the session. Minutes are written for
  // closed meetings only.
  const isLost = !reason || reason === 'daemon_lost'
  if (isLost && closeSessionOnDisk(sessionId, 'daemon_lost')) closedAsLost.add(sessionId)
  if (isCleanEnd(reason)) tellCleanEnd(watch, reason)
  // Who was told that the service is away hears of the same cause again.
  else recordDeath(watch, reason || (watch.record.daemonLost ? 'daemon_lost' : ''))
  queueSummary(sessionId)
}

/** A session is recorded. Where its record was closed because the service was lost, the meeting goes on. */
export function withdrawLoss(id: string): void {
  if (!closedAsLost.delete(id) || !reopenSessionOnDisk(id)) return
  clearSummaryPending(id)
  console.log(`[recording] daemon is back with ${id} still live — daemon_lost stamp withdrawn`)
}

/** The service writes the reason within seconds of the end; empty when it does not. */
async function writtenReason(id: string): Promise<string> {
  for (const deadline = Date.now() + END_JUDGE_MAX_MS; ; await delay(END_JUDGE_POLL_MS)) {
    const session = readSession(folderForId(id))
    if (session?.status === 'closed' || session?.ended_reason) return session.ended_reason ?? ''
    if (Date.now() >= deadline) return ''
  }
}

function tellCleanEnd({ sessionId, title }: HealthWatch, reason: string): void {
  const isByOtherAssistant =
    /^manual/i.test(reason) && recorder.isStartedHere(sessionId) && !appAssistantEnded.has(sessionId)
  if (isByOtherAssistant) {
    tellAboutRecording({
      text: `An AI assistant connected to Ombrel ended "${title}". Everything captured is saved and the notes are on their way.`,
      meetingId: sessionId,
    })
  }
  if (isAutoSilenceEnd(reason)) tellSilentEnd(sessionId, title)
}

function recordDeath(watch: HealthWatch, reason: string): void {
  keepRecord(watch, { endedUnexpectedly: true, endedAt: new Date().toISOString() })
  reportError('recording', withoutDuration(reason) || 'died', `ended_reason=${reason}`)
  tellAboutRecording({ ...deathNotice(watch, reason), meetingId: watch.sessionId })
}

function deathNotice({ title, segmentCount }: HealthWatch, reason: string): RecordingNotice {
  if (reason === 'daemon_lost') {
    return {
      text: `Recording of "${title}" stopped — Ombrel's background service went offline mid-meeting. Everything captured so far is saved, and the notes follow once it's back.`,
    }
  }
  if (/^ws_|reconnect/i.test(reason) && segmentCount === 0) {
    return {
      text: `Recording of "${title}" stopped — Ombrel couldn't reach its transcription service from this network (a company proxy or filter, usually). Nothing was transcribed. ${SITE_URL}/guides/network lists what your IT team needs to allow.`,
      action: 'network',
    }
  }
  return {
    text: `Recording of "${title}" stopped on its own — the transcription link was lost. Everything captured so far is saved.`,
  }
}

/** Whether the session that was just started has ended before the service could list it. */
export function endedBeforeListed(id: string): boolean {
  const session = isListed(id) ? null : readSession(folderForId(id))
  if (session?.status !== 'closed') return false
  markSessionEnded(id)
  const reason = session.ended_reason ?? ''
  const isJudged = currentHealthWatch()?.sessionId === id
  if (!isJudged && !isCleanEnd(reason)) {
    console.warn(`[recording] ${id} ended before the first poll saw it (${reason || 'no reason'})`)
    reportError('recording', `early_${withoutDuration(reason) || 'end'}`, `ended_reason=${reason}`)
  }
  return true
}

/** "audio_lost_912s" and "audio_lost_30s" are the same fault. */
function withoutDuration(reason: string): string {
  return reason.replace(/_\d+s$/, '')
}
