// What the stored status of a meeting says about its recording: whether it is running, and how it ended.

/** After the end of a meeting, the recorder needs up to this long to finish its files. */
export const SETTLE_MS = 1500

/** After a longer break, the next recording is another meeting. */
const LONGEST_BREAK_MS = 60 * 60_000

/** Whether a meeting may go on whose recording has ended by itself. */
export function mayGoOn(endedAt: number, now = Date.now()): boolean {
  return now - endedAt < LONGEST_BREAK_MS
}

/** Whether a status means that the recording is running. If the end time is known too, use `isLive`. */
export function isLiveStatus(status?: string): boolean {
  return status === 'recording' || status === 'starting'
}

export function isLive({ status, endedAt }: { status?: string; endedAt?: string }): boolean {
  return isLiveStatus(status) && !endedAt
}

const ENDS_BY_USER = ['manual', 'stopped', 'stop_requested']
const CLEAN_ENDS = [...ENDS_BY_USER, 'auto_silence', 'daemon_shutdown', 'orphaned_start', 'start_failed']
const BROKEN_ENDS = ['daemon_lost', 'stale', 'daemon_unreachable', 'pcm_eof', 'audio_lost']

export function isEndedByUser(reason?: string): boolean {
  return beginsWithAny(reason, ENDS_BY_USER)
}

/** Whether the recording was ended on purpose, by the user or by a program. */
export function isCleanEnd(reason?: string): boolean {
  return beginsWithAny(reason, CLEAN_ENDS)
}

/** Whether the recording broke off. An end without a reason is neither clean nor broken. */
export function isBrokenEnd(reason?: string): boolean {
  if (isCleanEnd(reason)) return false
  return beginsWithAny(reason, BROKEN_ENDS) || /ws_|reconnect|failed/i.test(reason ?? '')
}

export function isAutoSilenceEnd(reason?: string): boolean {
  return beginsWithAny(reason, ['auto_silence'])
}

// Most reasons continue with a time, as in "stopped_0s".
function beginsWithAny(reason = '', words: string[]): boolean {
  return words.some((word) => reason.toLowerCase().startsWith(word))
}
