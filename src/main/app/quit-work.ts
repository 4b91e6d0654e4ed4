// Quitting while something runs that the next start would know nothing of: it is waited for, and the user may go without it.
// The assistant's deeds, memories and minutes are not among it, since the next start goes on with them or tells of them.

import { desktop, type QuitAttempt } from '../../platform/desktop.ts'
import { describeWork, type LastingWork, waitForEnd, workUnderWay } from '../foundation/lasting-work.ts'
import { isLeavingAnyway, leaveAnyway, stay } from './quit-notes.ts'
import { quitsAnyway } from './quit-question.ts'

const LOST: readonly LastingWork[] = ['document', 'export', 'share']
/** Most of it ends sooner, and nobody has to be asked. */
const ASK_AFTER_MS = 2000

let isWaiting = false
let isAsking = false

export function guardWork(attempt: QuitAttempt): void {
  // One question after the other.
  if (attempt.prevented || isLeavingAnyway() || !workInTheWay()) return
  attempt.prevent()
  if (isWaiting) void askToWait()
  else void leaveOnceDone()
}

const workInTheWay = () => workUnderWay().find((kind) => LOST.includes(kind))

async function leaveOnceDone(): Promise<void> {
  isWaiting = true
  const question = setTimeout(askToWait, ASK_AFTER_MS)
  const wentWell = await waitForEnd(LOST)
  clearTimeout(question)
  isWaiting = false
  if (isLeavingAnyway()) return
  // The page tells what failed, and could not once the application is gone.
  if (wentWell) desktop.application.quit()
  else stay()
}

async function askToWait(): Promise<void> {
  const kind = workInTheWay()
  if (isAsking || !kind) return
  isAsking = true
  const isLeaving = await quitsAnyway(
    `${describeWork(kind)}.`,
    'Ombrel quits by itself once that is done. If you quit now, it may be lost.',
  )
  isAsking = false
  if (isLeaving) leaveAnyway()
}
