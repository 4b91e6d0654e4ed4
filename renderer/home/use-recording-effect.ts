import { type EffectCallback, useEffect } from 'react'
import { isRecording } from '../app/session.ts'
import { useApp } from '../app/store.ts'

/**
 * Runs the effect when the component appears, and again whenever a recording begins or ends, since that changes what Home shows. As
 * long as `canAnswer` is false, the effect waits.
 */
export function useRecordingEffect(effect: EffectCallback, canAnswer = true): void {
  const recording = useApp(isRecording)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only these two make a difference
  useEffect(() => (canAnswer ? effect() : undefined), [recording, canAnswer])
}
