import { useState } from 'react'
import { textIn } from '../../../src/shared/interface-language.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { showActionToast } from '../toast.tsx'

const NOT_STOPPED = { en: "Couldn't stop the recording — try again.", zh: '没能结束录音——再试一次。' }

/** Stops a recording. The screen itself changes when the core reports that the recording has ended. */
export function useStop(sessionId: string): { stop: () => Promise<void>; isStopping: boolean } {
  const [isStopping, setStopping] = useState(false)

  async function stop() {
    setStopping(true)
    try {
      await ombrel.recording.stop(sessionId)
    } catch {
      showActionToast(textIn(languageNow(), NOT_STOPPED), 'error')
    }
    setStopping(false)
  }

  return { stop, isStopping }
}
