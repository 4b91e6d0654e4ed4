/*
 * Tests that a page's request to restart the local service is refused, with the reason, while a
 * dictation or a meeting needs it.
 */
import { beforeEach, expect, test } from 'vitest'
import type { TestPage } from '../../../platform/desk/desk.ts'
import { openAskingPage } from '../../../testing/asking-page.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { beginWork, setRunningWork } from '../../foundation/running-work.ts'

useFreshHome()
useLocalPrograms()
let page: TestPage
beforeEach(() => {
  ;({ page } = openAskingPage())
})

test('the local service is not restarted while it is needed', async () => {
  answer('GET /health', {})
  const endDictation = beginWork('dictation')
  const refusal = (running: string) => `${running} — end it first, then restart.`
  await expect(page.ask('daemon:restart')).rejects.toThrow(refusal('A dictation is still running'))
  // The dictation ends before the loop, so the refusals there come from the meeting alone.
  endDictation()
  // A recording that is just starting blocks the restart with the same words as a running one.
  for (const work of ['isRecording', 'isStartInFlight'] as const) {
    setRunningWork({ [work]: true })
    await expect(page.ask('daemon:restart')).rejects.toThrow(refusal('A meeting is being recorded'))
    setRunningWork({ [work]: false })
  }
})
