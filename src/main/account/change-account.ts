// Which account is at work here. A change waits for what runs, lets nothing begin meanwhile, and gives each account its own
// data. Whenever the local service says who is signed in, it is compared here with whose data lies here: the account may
// change without Ombrel, or in the middle of a crash.

import { desktop } from '../../platform/desktop.ts'
import type { AccountResult } from '../../shared/contract/settings.ts'
import type { Identity } from '../../shared/contract/system.ts'
import { delay } from '../foundation/delay.ts'
import { createHook } from '../foundation/hook.ts'
import { workUnderWay } from '../foundation/lasting-work.ts'
import { runningWork, setRunningWork } from '../foundation/running-work.ts'
import { setAccountSwitchNotice } from '../foundation/settings.ts'
import { readIdentity } from '../service/local-service.ts'
import {
  activeSpace,
  adoptLocalSpace,
  chooseSpace,
  chosenSpace,
  forgetChoice,
  LOCAL_SPACE,
  relaunchApp,
  spaceFor,
  takesOverLocalSpace,
  whyNotOpened,
} from './account-space.ts'
import {
  beginToWait,
  isRecording,
  isSilent,
  sayChanging,
  sayFirstWork,
  whatIsInTheWay,
} from './before-account-change.ts'

/** What a change waits for, in words for the user. */
export const accountWaits = createHook<[sentence: string]>()
/** It is clear again whose work may begin. */
export const accountSettled = createHook()

export type Busy = AccountResult & { ok: false; busy: true }

const LOOK_MS = 250
const ASK_AGAIN_MS = 5000
const SAY_AGAIN_MS = 10_000
/** Nothing runs any more, and the account is being changed. */
let isChanging = false

/**
 * Changes the account once nothing runs that belongs to the present one. Answers why not while a meeting is recorded, or when
 * the work that was waited for has fallen silent.
 */
export async function changeAccount<Result>(change: () => Promise<Result>): Promise<Result | Busy> {
  // One change at a time.
  if (runningWork.isWindingDown || runningWork.isAccountChanging) return changingAlready()
  try {
    const busy = await windDown()
    if (busy) return busy
    // Should this end half-way, the next start opens nobody's data until it is clear who is there. A disk that is too full for
    // the change shows here, before anything has happened.
    chooseSpace(LOCAL_SPACE)
    return await change()
  } finally {
    isChanging = false
    setRunningWork({ isWindingDown: false, isAccountChanging: false })
    // Whatever it was that failed on the way: the service may run for somebody else now.
    if (!runningWork.isRelaunching) {
      if (runningWork.isAccountUnclear) await askWhoIsThere()
      else settle()
    }
  }
}

async function changingAlready(): Promise<Busy> {
  return { ok: false, busy: true, reason: (await whatIsInTheWay()) ?? sayChanging() }
}

async function windDown(): Promise<Busy | null> {
  setRunningWork({ isWindingDown: true })
  beginToWait()
  let saidAt = Number.NEGATIVE_INFINITY
  while (!(await isRecording())) {
    // Another program has signed somebody in meanwhile.
    if (runningWork.isRelaunching) return changingAlready()
    if (workUnderWay().length === 0) {
      // Nothing is awaited between this look and the closing of the gate.
      isChanging = true
      setRunningWork({ isAccountChanging: true })
      return null
    }
    if (isSilent()) return { ok: false, busy: true, reason: sayFirstWork('later') }
    if (Date.now() - saidAt >= SAY_AGAIN_MS) {
      saidAt = Date.now()
      accountWaits.emit(sayFirstWork('goesOn'))
    }
    await delay(LOOK_MS)
  }
  return { ok: false, busy: true }
}

/**
 * Gives an account its own data: at once where it takes over what was done while signed out, else with a new start.
 * Answers whether Ombrel starts again. `email` says who the user then reads is signed in.
 */
export function enterSpace(space: string, email?: string): boolean {
  try {
    if (space === activeSpace()) {
      forgetChoice()
      return false
    }
    if (adoptLocalSpace(space)) return false
    chooseSpace(space)
    // Another start would only fail as this one did.
    if (whyNotOpened()) throw whyNotOpened()
    if (email && activeSpace() !== LOCAL_SPACE) setAccountSwitchNotice(switchNotice(email))
    relaunchApp()
  } catch (error) {
    void tellNotOpened(error)
  }
  return true
}

const switchNotice = (email: string) =>
  `Signed in as ${email} — your notes from the previous account stay put and come back when you sign in there again.`

/** Neither account may work in the other's data, so nothing goes on here before its own can be opened. */
async function tellNotOpened(error: unknown): Promise<void> {
  console.error('[userSpace] the data of the account that is signed in could not be opened:', error)
  setRunningWork({ isRelaunching: true })
  const answer = await desktop.dialogs.ask({
    kind: 'error',
    message: "Ombrel can't open the data of this account.",
    detail:
      'The disk may be full, or Ombrel may not write to its data folder, ~/.ombrel. Nothing is lost: make some room, then try again.',
    buttons: ['Try again', 'Quit'],
    defaultButton: 0,
    cancelButton: 1,
  })
  if (answer === 0) desktop.application.relaunch()
  desktop.application.exit(0)
}

/** Until the local service has said who is signed in, nothing goes out in the name of whoever was the last time. */
export async function askWhoIsThere(): Promise<void> {
  const identity = await readIdentity()
  if (identity) await followIdentity(identity)
  else askAgainSoon()
}

let nextQuestion: NodeJS.Timeout | undefined

function askAgainSoon(): void {
  clearTimeout(nextQuestion)
  nextQuestion = setTimeout(askWhoIsThere, ASK_AGAIN_MS).unref()
}

let isFollowing = false

/**
 * Acts when somebody else is signed in than the one whose data lies here. A meeting that runs is never torn apart for it, and
 * what is under way may end.
 */
export async function followIdentity(identity: Identity): Promise<void> {
  if (isFollowing || runningWork.isRelaunching) return
  const space = spaceWanted(identity)
  if (space === activeSpace()) {
    if (runningWork.isAccountUnclear && !isChanging) settle()
    return
  }
  // From now on nothing begins, and nothing goes out in the name of either.
  const isNews = !runningWork.isAccountChanging
  if (isNews) beginToWait()
  setRunningWork({ isAccountChanging: true, isAccountUnclear: true })
  if (isChanging) return
  isFollowing = true
  try {
    const obstacle = takesOverLocalSpace(space) ? null : await whatIsInTheWay()
    if (obstacle) {
      if (isNews) accountWaits.emit(obstacle)
      askAgainSoon()
    } else if (!isChanging && !enterSpace(space, identity.email)) {
      settle()
    }
  } finally {
    isFollowing = false
  }
}

/** Who is signed out without having asked for it still finds their own data. */
function spaceWanted(identity: Identity): string {
  if (!identity.signedIn) return chosenSpace() ?? activeSpace()
  return identity.userId ? spaceFor(identity) : activeSpace()
}

function settle(): void {
  forgetChoice()
  setRunningWork({ isAccountChanging: false, isAccountUnclear: false })
  accountSettled.emit()
}
