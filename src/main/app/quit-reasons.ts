// What Ombrel waits for when the user quits: `REASONS` is the whole list. One reason comes after the other, so that there
// is one question at a time. The assistant's actions and what it notes to remember aren't in the list, since the next
// start continues them, or tells the user.

import { desktop, type Question, type QuitAttempt } from '../../platform/desktop.ts'
import { counted } from '../../shared/counts.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { resumeDictation, saveWordsForQuit } from '../dictation/dictation.ts'
import {
  describeWork,
  isUnderWay,
  type LastingWork,
  waitForEnd,
  workUnderWay,
} from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { cancelHeldNotes, holdNotes, releaseNotes, sendHeldNotes } from '../sharing/notes/send-queue.ts'
import { resetQuitting } from '../windows/quitting.ts'

interface Reason {
  /** The kinds of work that keep Ombrel open. */
  readonly kinds: readonly LastingWork[]
  /** What it means to quit without waiting. Without this text, the wait is so short that the user isn't asked. */
  readonly ifNotAwaited?: Texts
  /** Does what has to be done first. Returns whether Ombrel then quits by itself. */
  settle(reason: Reason): Promise<boolean>
}

/** Most work ends sooner, and the user doesn't have to be asked. */
const ASK_AFTER_MS = 2000

const REASONS: readonly Reason[] = [
  {
    kinds: ['dictation'],
    async settle() {
      await saveWordsForQuit()
      return true
    },
  },
  {
    kinds: ['notes'],
    ifNotAwaited: {
      en: 'It quits by itself once they are out. If you quit now, nobody can tell whether they arrived.',
      zh: '发完后会自动退出。如果现在退出，就没法知道有没有送到。',
    },
    settle: sendNotes,
  },
  {
    // The next start doesn't know about this work.
    kinds: ['document', 'export', 'folder', 'share'],
    ifNotAwaited: {
      en: 'Ombrel quits by itself once that is done. If you quit now, it may be lost.',
      zh: '完成后 Ombrel 会自动退出。如果现在退出，可能会丢失。',
    },
    async settle(reason) {
      const question = setTimeout(askToWait, ASK_AFTER_MS, reason)
      const wentWell = await waitForEnd(reason.kinds)
      clearTimeout(question)
      return wentWell
    },
  },
  {
    kinds: ['summary'],
    ifNotAwaited: {
      en: 'It usually takes under a minute. If you quit now, the summary is finished the next time Ombrel opens.',
      zh: '通常不到一分钟。如果现在退出，下次打开 Ombrel 时会接着写完。',
    },
    settle(reason) {
      // Once the summary is written, there is nothing left to ask. If it has failed, the next start tries again.
      const isOver = waitForEnd(reason.kinds).then(() => true)
      return Promise.race([isOver, askToWait(reason).then(() => false)])
    },
  },
]

/** What the quit is waiting for. */
let awaited: Reason | null = null
/** What the user doesn't want to wait for. */
const overruled = new Set<Reason>()
/** Withdraws the open question when it is aborted. */
let openQuestion: AbortController | null = null

/** Keeps Ombrel open as long as there is a reason to wait. It then quits by itself, or stays open if that is better. */
export function waitBeforeQuit(attempt: QuitAttempt): void {
  const reason = REASONS.find((one) => !overruled.has(one) && one.kinds.some((kind) => isUnderWay(kind)))
  if (!reason) return
  attempt.prevent()
  // Somebody who quits once more has waited long enough to be asked.
  void (reason === awaited ? askToWait(reason) : leaveAfter(reason))
}

async function leaveAfter(reason: Reason): Promise<void> {
  awaited = reason
  withdrawQuestion()
  const mayQuit = await reason.settle(reason)
  // The user may have decided to quit without waiting.
  if (awaited !== reason) return
  awaited = null
  withdrawQuestion()
  if (mayQuit) desktop.application.quit()
  // After a failure Ombrel stays open, so that the user can read about it and do something.
  else stay()
}

function stay(): void {
  overruled.clear()
  resetQuitting()
  resumeDictation()
}

const WAIT_OR_QUIT: Texts<string[]> = { en: ['Wait', 'Quit anyway'], zh: ['等一下', '仍然退出'] }
const STOP: Texts = { en: '.', zh: '。' }

/** Asks whether to quit although work is running, and does so if the user wants it. */
async function askToWait(reason: Reason): Promise<void> {
  const kind = workUnderWay().find((one) => reason.kinds.includes(one))
  if (!kind || !reason.ifNotAwaited || reason !== awaited || openQuestion) return
  const language = resolveUiLanguage()
  const answer = await ask({
    message: describeWork(kind)[language] + STOP[language],
    detail: reason.ifNotAwaited[language],
    buttons: WAIT_OR_QUIT[language],
    cancelButton: 0,
  })
  if (answer === 0) return
  overruled.add(reason)
  awaited = null
  desktop.application.quit()
}

async function ask(question: Question): Promise<number> {
  const withdrawal = new AbortController()
  openQuestion = withdrawal
  const options = { ...question, kind: 'question', defaultButton: 0 } as const
  const answer = await desktop.dialogs.ask(options, withdrawal.signal)
  if (openQuestion === withdrawal) openQuestion = null
  return answer
}

function withdrawQuestion(): void {
  openQuestion?.abort()
  openQuestion = null
}

const NOTES = {
  en: {
    waiting: "Your meeting notes haven't gone out yet.",
    to: (people: number) => `They are about to be emailed to ${counted(people, 'person', 'people')}.`,
    buttons: ['Send and quit', "Don't send", 'Cancel'],
  },
  zh: {
    waiting: '会议纪要还没有发出去。',
    to: (people: number) => `马上就要用邮件发给 ${people} 个人。`,
    buttons: ['发送并退出', '不发送', '取消'],
  },
}

/** Notes that can still be called back are neither sent nor dropped without asking. */
async function sendNotes(): Promise<boolean> {
  const people = holdNotes()
  // Notes that are already being sent can only be waited for.
  const answer = people > 0 ? await askToSend(people) : 'send'
  if (answer === 'stay') {
    releaseNotes()
    return false
  }
  if (answer === 'drop') cancelHeldNotes()
  return sendHeldNotes()
}

async function askToSend(people: number): Promise<'send' | 'drop' | 'stay'> {
  const { waiting, to, buttons } = NOTES[resolveUiLanguage()]
  const answer = await ask({ message: waiting, detail: to(people), buttons, cancelButton: 2 })
  return (['send', 'drop', 'stay'] as const)[answer] ?? 'stay'
}
