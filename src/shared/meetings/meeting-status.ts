// What the record of a meeting says about its recording: whether it runs, and how it ended.

/** The recorder closes a meeting's files in this time after its end. */
export const SETTLE_MS = 1500

/** By the status alone; whoever knows the end time too asks `isLive`. */
export function isLiveStatus(status?: string): boolean {
  return status === 'recording' || status === 'starting'
}

export function isLive({ status, endedAt }: { status?: string; endedAt?: string }): boolean {
  return isLiveStatus(status) && !endedAt
}

const CLEAN_ENDS = [
  'manual',
  'stopped',
  'stop_requested',
  'auto_silence',
  'daemon_shutdown',
  'orphaned_start',
  'start_failed',
]
const DEATHS = ['daemon_lost', 'stale', 'daemon_unreachable', 'pcm_eof', 'audio_lost']

/** Somebody or something ended the recording on purpose. */
export function isCleanEnd(reason?: string): boolean {
  return beginsWithAny(reason, CLEAN_ENDS)
}

/** The recording broke off. Without a reason an end is neither clean nor broken. */
export function isDeathStamp(reason?: string): boolean {
  if (isCleanEnd(reason)) return false
  return beginsWithAny(reason, DEATHS) || /ws_|reconnect|failed/i.test(reason ?? '')
}

export function isAutoSilenceEnd(reason?: string): boolean {
  return beginsWithAny(reason, ['auto_silence'])
}

// Most reasons go on with how long it took, as in "stopped_0s".
function beginsWithAny(reason = '', words: string[]): boolean {
  return words.some((word) => reason.toLowerCase().startsWith(word))
}
