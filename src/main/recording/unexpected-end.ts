// Handles recordings that end without a stop from this application: another program ended them, nobody spoke for a long
// time, or something failed. The user is told which, and the meeting gets its summary in every case.

import type { RecordingNotice } from '../../shared/contract/recording.ts'
import { isAutoSilenceEnd, isCleanEnd } from '../../shared/meetings/meeting-status.ts'
import { shownTitle } from '../../shared/meetings/shown-title.ts'
import { delay } from '../foundation/delay.ts'
import { SITE_URL } from '../foundation/network/addresses.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { reportError } from '../gateway/error-reports.ts'
import { storeBrokenEnd } from '../meetings/health.ts'
import {
  closeSessionOnDisk,
  folderForId,
  readSession,
  reopenSessionOnDisk,
} from '../meetings/meeting-folders.ts'
import { getActiveSession, isListed } from '../service/active-session.ts'
import { clearSummaryPending } from '../summaries/pending.ts'
import { postMeetingWrapUp } from '../summaries/wrap-up-card.ts'
import { healthOf, updateHealthRecord } from './health-watch.ts'
import { type Recording, recorder } from './recorder.ts'
import { tellAboutRecording } from './recording-notices.ts'
import { tellSilentEnd } from './silence-cards.ts'
import { queueSummary } from './summary-queue.ts'

const REASON_POLL_MS = 500
const REASON_WAIT_MS = 15_000

/** Records that the assistant is about to end a session, given by its id or as "latest". */
export async function markAppAssistantEnd(sessionId?: string): Promise<void> {
  const isNamed = sessionId && sessionId !== 'latest'
  const id = isNamed ? sessionId : (await getActiveSession())?.id
  if (id) recorder.endedByAssistant(id)
}

/**
 * Finds out why a recording has ended, unless the user has asked for it. `knownReason` is given when the local service
 * can't tell the reason any more.
 */
export async function explainEnd(recording: Recording, knownReason?: 'daemon_lost'): Promise<void> {
  if (recording.isStopRequested) return
  const { id } = recording
  const reason = knownReason ?? (await writtenReason(id))
  // After a restart, the local service may take a while to list the session that it is still recording.
  if (!knownReason && isListed(id)) return
  // The local service would normally close the meeting's record, but it is gone, or came back without the session. A
  // summary is written for closed meetings only.
  if (!reason || reason === 'daemon_lost') closeSessionOnDisk(id, 'daemon_lost')
  if (isCleanEnd(reason)) tellRegularEnd(recording, reason)
  // A user who was told that the local service is away hears of that as the reason for the end, too.
  else recordFailure(recording, reason || (healthOf(recording).record.daemonLost ? 'daemon_lost' : ''))
  queueSummary(id)
  // Who has asked for the end in the chat waits for the summary there.
  if (recording.isEndedByAssistant) {
    void tryOrLog(`[recording] ${id}: the chat doesn't show its summary`, () =>
      postMeetingWrapUp(id, { staysHere: true }),
    )
  }
}

/**
 * Does what belongs to the end of a recording that broke off together with Ombrel, for example when the computer lost its
 * power.
 */
export function explainBrokenOff(id: string): void {
  const { title = '', ended_at: endedAt } = readSession(folderForId(id)) ?? {}
  tryOrLog(`[recording] ${id}: its end is not noted`, () => storeBrokenEnd(id, endedAt))
  const language = resolveUiLanguage()
  tellAboutRecording({ text: TEXTS[language].brokenOff(shownTitle(title, language)), meetingId: id })
  queueSummary(id)
}

/**
 * The local service is recording this session. When its record was closed because the service seemed lost, opens the
 * record again and cancels the summary.
 */
export function reopenIfClosed(id: string): void {
  if (!reopenSessionOnDisk(id)) return
  clearSummaryPending(id)
  console.log(`[recording] daemon is back with ${id} still live — daemon_lost stamp withdrawn`)
}

/**
 * Waits for the reason of the end, which the local service writes within seconds. Returns an empty text when it does
 * not.
 */
async function writtenReason(id: string): Promise<string> {
  for (const deadline = Date.now() + REASON_WAIT_MS; ; await delay(REASON_POLL_MS)) {
    const session = readSession(folderForId(id))
    if (session?.status === 'closed' || session?.ended_reason) return session.ended_reason ?? ''
    if (Date.now() >= deadline) return ''
  }
}

function tellRegularEnd(recording: Recording, reason: string): void {
  const { id, title, isStartedHere, isEndedByAssistant } = recording
  if (/^manual/i.test(reason) && isStartedHere && !isEndedByAssistant) {
    const language = resolveUiLanguage()
    tellAboutRecording({
      text: TEXTS[language].endedByAssistant(shownTitle(title, language)),
      meetingId: id,
    })
  }
  if (isAutoSilenceEnd(reason)) tellSilentEnd(recording)
}

function recordFailure(recording: Recording, reason: string): void {
  updateHealthRecord(recording, { endedUnexpectedly: true, endedAt: new Date().toISOString() })
  reportError('recording', withoutDuration(reason) || 'died', `ended_reason=${reason}`)
  tellAboutRecording({ ...failureNotice(recording, reason), meetingId: recording.id })
}

function failureNotice(recording: Recording, reason: string): RecordingNotice {
  const language = resolveUiLanguage()
  const { serviceLost, unreachable, linkLost } = TEXTS[language]
  const title = shownTitle(recording.title, language)
  if (reason === 'daemon_lost') return { text: serviceLost(title) }
  const isUnreachable = /^ws_|reconnect/i.test(reason) && healthOf(recording).segmentCount === 0
  return isUnreachable ? { text: unreachable(title), action: 'network' } : { text: linkLost(title) }
}

const GUIDE = `${SITE_URL}/guides/network`

const TEXTS = {
  en: {
    endedByAssistant: (title: string) =>
      `An AI assistant connected to Ombrel ended "${title}". Everything captured is saved and the notes are on their way.`,
    brokenOff: (title: string) =>
      `"${title}" was still being recorded when Ombrel or the computer stopped. Everything up to then is saved, and the notes are on their way.`,
    serviceLost: (title: string) =>
      `Recording of "${title}" stopped — Ombrel's background service went offline mid-meeting. Everything captured so far is saved, and the notes follow once it's back.`,
    unreachable: (title: string) =>
      `Recording of "${title}" stopped — Ombrel couldn't reach its transcription service from this network (a company proxy or filter, usually). Nothing was transcribed. ${GUIDE} lists what your IT team needs to allow.`,
    linkLost: (title: string) =>
      `Recording of "${title}" stopped on its own — the transcription link was lost. Everything captured so far is saved.`,
  },
  zh: {
    endedByAssistant: (title: string) =>
      `连接到 Ombrel 的一个 AI 助手结束了「${title}」。录到的内容都已保存，纪要马上就好。`,
    brokenOff: (title: string) =>
      `「${title}」还在录音时，Ombrel 或电脑停了。在那之前的内容都已保存，纪要马上就好。`,
    serviceLost: (title: string) =>
      `「${title}」的录音停了——会议中 Ombrel 的后台服务断开了。已经录到的内容都已保存，服务恢复后就会写纪要。`,
    unreachable: (title: string) =>
      `「${title}」的录音停了——在这个网络里，Ombrel 连不上转写服务（通常是公司的代理或过滤）。什么都没有转写到。需要放行的内容见 ${GUIDE}，可以发给 IT 同事。`,
    linkLost: (title: string) => `「${title}」的录音自己停了——转写的连接断了。已经录到的内容都已保存。`,
  },
}

/** Whether the session that was just started has already ended, before the local service ever listed it. */
export function endedBeforeListed(id: string): boolean {
  const session = isListed(id) ? null : readSession(folderForId(id))
  if (session?.status !== 'closed') return false
  recorder.end(id)
  const reason = session.ended_reason ?? ''
  // The end of a recording that a poll has seen is explained elsewhere.
  if (!recorder.wasSeenRunning(id) && !isCleanEnd(reason)) {
    console.warn(`[recording] ${id} ended before the first poll saw it (${reason || 'no reason'})`)
    reportError('recording', `early_${withoutDuration(reason) || 'end'}`, `ended_reason=${reason}`)
  }
  return true
}

/** Error reports count "audio_lost_912s" and "audio_lost_30s" as one fault. */
function withoutDuration(reason: string): string {
  return reason.replace(/_\d+s$/, '')
}
