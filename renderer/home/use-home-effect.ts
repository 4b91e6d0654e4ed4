import { type EffectCallback, useEffect } from 'react'
import { isRecording } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { useNow } from '../ui/behaviour/use-now.ts'

const HOUR_MS = 60 * 60_000

/**
 * Runs the effect when the component appears, and again whenever a recording begins or ends, since that changes what Home shows. It
 * also does so every hour, since the window stays open for weeks, and the gateway's months begin at another hour than the user's. As
 * long as `canAnswer` is false, the effect waits.
 */
export function useHomeEffect(effect: EffectCallback, canAnswer = true): void {
  const recording = useApp(isRecording)
  const hour = Math.floor(useNow().getTime() / HOUR_MS)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only these make a difference
  useEffect(() => (canAnswer ? effect() : undefined), [recording, hour, canAnswer])
}
