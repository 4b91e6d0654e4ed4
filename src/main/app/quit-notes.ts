// What happens when the user quits while the notes of a meeting are about to be sent, or are being sent. Notes that can
// still be called back are neither sent nor dropped without asking.

import { desktop, type QuitAttempt } from '../../platform/desktop.ts'
import { counted } from '../../shared/counts.ts'
import { resumeDictation } from '../dictation/dictation.ts'
import { runningWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { cancelHeldNotes, holdNotes, releaseNotes, sendHeldNotes } from '../sharing/notes/send-queue.ts'
import { resetQuitting } from '../windows/quitting.ts'
import { quitsAnyway } from './quit-question.ts'

const TEXTS = {
  en: {
    waiting: "Your meeting notes haven't gone out yet.",
    to: (people: number) => `They are about to be e-mailed to ${counted(people, 'person', 'people')}.`,
    buttons: ['Send and quit', "Don't send", 'Cancel'],
    sending: 'Ombrel is still sending your meeting notes.',
    unsure: 'It quits by itself once they are out. If you quit now, nobody can tell whether they arrived.',
  },
  zh: {
    waiting: '会议纪要还没有发出去。',
    to: (people: number) => `马上就要用邮件发给 ${people} 个人。`,
    buttons: ['发送并退出', '不发送', '取消'],
    sending: 'Ombrel 还在发送会议纪要。',
    unsure: '发完后会自动退出。如果现在退出，就没法知道有没有送到。',
  },
}

/** The last notes are being sent, and then the application quits. */
let isLeaving = false
let isAsking = false
/** The user has decided to quit without waiting for running work. */
let isForced = false

export function guardNotes(attempt: QuitAttempt): void {
  if (isForced || !runningWork.isSendingNotes) return
  attempt.prevent()
  if (!isAsking) void (isLeaving ? askToWait() : askToSend())
}

/** Quits without asking again about notes or other running work. */
export function leaveAnyway(): void {
  isForced = true
  desktop.application.quit()
}

export function isLeavingAnyway(): boolean {
  return isForced
}

/** To be called when the user was asked while quitting, and has decided to stay. */
export function stay(): void {
  isForced = false
  resetQuitting()
  resumeDictation()
}

async function askToSend(): Promise<void> {
  const people = holdNotes()
  // Notes that are already being sent can only be waited for.
  const answer = people > 0 ? await ask(people) : 'send'
  if (answer === 'stay') {
    releaseNotes()
    return stay()
  }
  if (answer === 'drop') cancelHeldNotes()
  isLeaving = true
  const haveArrived = await sendHeldNotes()
  if (!stopsLeaving()) return
  if (haveArrived) desktop.application.quit()
  // After a failure Ombrel stays open, so that the user can do something about it.
  else stay()
}

/** Ends the wait for the last notes. Returns false when the user has already ended it by quitting anyway. */
function stopsLeaving(): boolean {
  const wasLeaving = isLeaving
  isLeaving = false
  return wasLeaving
}

async function ask(people: number): Promise<'send' | 'drop' | 'stay'> {
  const texts = TEXTS[resolveUiLanguage()]
  isAsking = true
  const answer = await desktop.dialogs.ask({
    kind: 'question',
    message: texts.waiting,
    detail: texts.to(people),
    buttons: texts.buttons,
    defaultButton: 0,
    cancelButton: 2,
  })
  isAsking = false
  return (['send', 'drop', 'stay'] as const)[answer] ?? 'stay'
}

async function askToWait(): Promise<void> {
  isAsking = true
  const { sending, unsure } = TEXTS[resolveUiLanguage()]
  const isInsisting = await quitsAnyway(sending, unsure)
  isAsking = false
  if (!isInsisting) return
  isLeaving = false
  leaveAnyway()
}
