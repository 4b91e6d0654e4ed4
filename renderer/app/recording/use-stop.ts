import { useState } from 'react'
import { ombrel } from '../../ombrel.ts'
import { showActionToast } from '../toast.tsx'

/** Stops a recording. The screen itself changes when the core reports that the recording has ended. */
export function useStop(sessionId: string): { stop: () => Promise<void>; isStopping: boolean } {
  const [isStopping, setStopping] = useState(false)

  async function stop() {
    setStopping(true)
    try {
      await ombrel.recording.stop(sessionId)
    } catch {
      showActionToast("Couldn't stop the recording — try again.", 'error')
    }
    setStopping(false)
  }

  return { stop, isStopping }
}
