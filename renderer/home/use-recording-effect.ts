import { type EffectCallback, useEffect } from 'react'
import { isRecording } from '../app/session.ts'
import { useApp } from '../app/store.ts'

/** Runs at first, and again when a recording begins or ends: that changes what the core has to tell. */
export function useRecordingEffect(effect: EffectCallback): void {
  const recording = useApp(isRecording)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the recording makes a difference
  useEffect(effect, [recording])
}
