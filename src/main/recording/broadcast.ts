// What the windows were last told about the recording. They are told again only when something that they show differs.

import type { RecordingUpdate } from '../../shared/contract/recording.ts'
import { pushToAll } from '../windows/push.ts'

let lastBroadcast: RecordingUpdate | null = null
let lastSignature = ''

export function getLastBroadcast(): RecordingUpdate | null {
  return lastBroadcast
}

/** The next poll pushes whatever it finds. */
export function forgetSignature(): void {
  lastSignature = ''
}

export function broadcast(update: RecordingUpdate): void {
  forgetSignature()
  lastBroadcast = update
  pushToAll('recording:update', update)
}

/** False when the windows know all of it already. */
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
