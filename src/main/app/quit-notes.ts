// Quitting while a meeting's notes are on their way: nothing goes out that the user could still have called back, and
// nothing is dropped without asking.

import { desktop, type QuitAttempt } from '../../platform/desktop.ts'
import { counted } from '../../shared/counts.ts'
import { resumeDictation } from '../dictation/dictation.ts'
import { runningWork } from '../foundation/running-work.ts'
import { dropHeldNotes, holdNotes, releaseNotes, sendHeldNotes } from '../sharing/notes/send-queue.ts'
import { resetQuitting } from '../windows/quitting.ts'
import { quitsAnyway } from './quit-question.ts'

/** The last notes go out, and then the application ends. */
let isLeaving = false
let isAsking = false
/** The user does not want to wait for them, whatever else is asked on the way out. */
let isForced = false

export function guardNotes(attempt: QuitAttempt): void {
  if (isForced || !runningWork.isSendingNotes) return
  attempt.prevent()
  if (!isAsking) void (isLeaving ? askToWait() : askToSend())
}

/** Asks nothing more about what is on its way, and ends. */
export function leaveAnyway(): void {
  isForced = true
  desktop.application.quit()
}

export function isLeavingAnyway(): boolean {
  return isForced
}

/** The user was asked on the way out, and has decided to stay after all. */
export function stay(): void {
  isForced = false
  resetQuitting()
  resumeDictation()
}

async function askToSend(): Promise<void> {
  const people = holdNotes()
  // Those that are going out already can only be waited for.
  const answer = people > 0 ? await ask(people) : 'send'
  if (answer === 'stay') {
    releaseNotes()
    return stay()
  }
  if (answer === 'drop') dropHeldNotes()
  isLeaving = true
  const haveArrived = await sendHeldNotes()
  if (!stopsLeaving()) return
  if (haveArrived) desktop.application.quit()
  // The user is told what failed, and can't do anything about it once the application is gone.
  else stay()
}

/** False when the user did not want to wait, and has then been asked something else. */
function stopsLeaving(): boolean {
  const wasLeaving = isLeaving
  isLeaving = false
  return wasLeaving
}

async function ask(people: number): Promise<'send' | 'drop' | 'stay'> {
  isAsking = true
  const answer = await desktop.dialogs.ask({
    kind: 'question',
    message: "Your meeting notes haven't gone out yet.",
    detail: `They are about to be e-mailed to ${counted(people, 'person', 'people')}.`,
    buttons: ['Send and quit', "Don't send", 'Cancel'],
    defaultButton: 0,
    cancelButton: 2,
  })
  isAsking = false
  return (['send', 'drop', 'stay'] as const)[answer] ?? 'stay'
}

async function askToWait(): Promise<void> {
  isAsking = true
  const isInsisting = await quitsAnyway(
    'Ombrel is still sending your meeting notes.',
    'It quits by itself once they are out. If you quit now, nobody can tell whether they arrived.',
  )
  isAsking = false
  if (!isInsisting) return
  isLeaving = false
  leaveAnyway()
}
