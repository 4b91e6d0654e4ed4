import { expect, test } from 'vitest'
import { isAutoSilenceEnd, isBrokenEnd, isCleanEnd } from './meeting-status.ts'

test.each([
  ['manual', 'clean'],
  ['stopped_0s', 'clean'],
  ['Stop_Requested_12s', 'clean'],
  ['auto_silence_300s', 'clean'],
  ['daemon_shutdown_0s', 'clean'],
  ['orphaned_start', 'clean'],
  ['start_failed', 'clean'],
  ['daemon_lost', 'broken'],
  ['stale', 'broken'],
  ['daemon_unreachable_stale_transcript', 'broken'],
  ['pcm_eof', 'broken'],
  ['audio_lost_912s', 'broken'],
  ['ws_closed', 'broken'],
  ['asr_reconnect_exhausted', 'broken'],
  ['helper_failed', 'broken'],
  ['', 'unknown'],
  [undefined, 'unknown'],
])('an end with the reason %j is %s', (reason, kind) => {
  expect([isCleanEnd(reason), isBrokenEnd(reason)]).toEqual([kind === 'clean', kind === 'broken'])
})

test('tells a meeting that ended by itself after a silence from one that was stopped', () => {
  expect(['auto_silence_240s', 'manual'].map(isAutoSilenceEnd)).toEqual([true, false])
})
