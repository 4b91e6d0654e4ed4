import { type EffectCallback, useEffect } from 'react'
import { isRecording } from '../app/session.ts'
import { useApp } from '../app/store.ts'

/**
 * Runs at first, and again when a recording begins or ends: that changes what the core has to tell. What it can't tell
 * yet is asked for once it `canAnswer`.
 */
export function useRecordingEffect(effect: EffectCallback, canAnswer = true): void {
  const recording = useApp(isRecording)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only these two make a difference
  useEffect(() => (canAnswer ? effect() : undefined), [recording, canAnswer])
}
