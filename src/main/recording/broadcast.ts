// Tells all windows about the recording, and remembers what they were told last, so that they are told again only when
// something that they show has changed.

import type { RecordingUpdate } from '../../shared/contract/recording.ts'
import { pushToAll } from '../windows/push.ts'

let lastBroadcast: RecordingUpdate | null = null
let lastSignature = ''

export function getLastBroadcast(): RecordingUpdate | null {
  return lastBroadcast
}

/** Makes the next poll update the windows even when nothing has changed. */
export function forceNextBroadcast(): void {
  lastSignature = ''
}

export function broadcast(update: RecordingUpdate): void {
  forceNextBroadcast()
  lastBroadcast = update
  pushToAll('recording:update', update)
}

/** Returns false when the windows know all of it already. */
export function broadcastIfChanged(update: RecordingUpdate): boolean {
  const signature = signatureOf(update)
  if (signature === lastSignature) return false
  broadcast(update)
  lastSignature = signature
  return true
}

function signatureOf({ state, segments }: RecordingUpdate): string {
  const { recording, session, starting } = state
  return JSON.stringify([
    recording,
    session?.id,
    session?.title,
    segments.length,
    segments.at(-1)?.text,
    session?.systemAudioOk,
    session?.micOk,
    segments.map(({ speaker }) => speaker),
    session?.silenceWrapAt,
    session?.health,
    session?.namesMissing,
    starting?.title,
    starting?.error,
  ])
}
