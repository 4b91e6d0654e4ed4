// What happens when the user quits during work that the next start doesn't know about, and which would be lost. Ombrel
// waits for it, but the user may quit anyway. The assistant's actions, memories and summaries don't count as such work:
// the next start continues them, or tells the user.

import { desktop, type QuitAttempt } from '../../platform/desktop.ts'
import { textIn } from '../../shared/interface-language.ts'
import { describeWork, type LastingWork, waitForEnd, workUnderWay } from '../foundation/lasting-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { isLeavingAnyway, leaveAnyway, stay } from './quit-notes.ts'
import { quitsAnyway } from './quit-question.ts'

const WOULD_BE_LOST: readonly LastingWork[] = ['document', 'export', 'folder', 'share']
/** Most of this work ends sooner, and the user doesn't have to be asked. */
const ASK_AFTER_MS = 2000

let isWaiting = false
let isAsking = false

export function guardWork(attempt: QuitAttempt): void {
  // One question at a time: an earlier check may already have stopped this quit.
  if (attempt.prevented || isLeavingAnyway() || !workInTheWay()) return
  attempt.prevent()
  if (isWaiting) void askToWait()
  else void leaveOnceDone()
}

const workInTheWay = () => workUnderWay().find((kind) => WOULD_BE_LOST.includes(kind))

async function leaveOnceDone(): Promise<void> {
  isWaiting = true
  const question = setTimeout(askToWait, ASK_AFTER_MS)
  const wentWell = await waitForEnd(WOULD_BE_LOST)
  clearTimeout(question)
  isWaiting = false
  if (isLeavingAnyway()) return
  // After a failure Ombrel stays open, so that its page can say what has failed.
  if (wentWell) desktop.application.quit()
  else stay()
}

async function askToWait(): Promise<void> {
  const kind = workInTheWay()
  if (isAsking || !kind) return
  isAsking = true
  const isLeaving = await quitsAnyway(
    textIn(resolveUiLanguage(), { en: `${describeWork(kind)}.`, zh: `${describeWork(kind)}。` }),
    textIn(resolveUiLanguage(), {
      en: 'Ombrel quits by itself once that is done. If you quit now, it may be lost.',
      zh: '完成后 Ombrel 会自动退出。如果现在退出，可能会丢失。',
    }),
  )
  isAsking = false
  if (isLeaving) leaveAnyway()
}
