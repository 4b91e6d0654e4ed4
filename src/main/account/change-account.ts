// Changes the account that Ombrel works for. A change waits for running work, lets nothing new begin meanwhile, and
// opens the data of the new account. Whenever the local service says who is signed in, that is compared here with the
// account whose data is open. The two may differ, since another program can change the account, and Ombrel may end in
// the middle of a change.

import { desktop } from '../../platform/desktop.ts'
import type { AccountResult } from '../../shared/contract/account.ts'
import type { Identity } from '../../shared/contract/daemon.ts'
import { textIn } from '../../shared/interface-language.ts'
import { delay } from '../foundation/delay.ts'
import { createHook } from '../foundation/hook.ts'
import { runningWork, setRunningWork, workUnderWay } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { readIdentity } from '../service/local-service.ts'
import {
  activeSpace,
  adoptLocalSpace,
  chooseSpace,
  chosenSpace,
  forgetChoice,
  hasUnclaimedWork,
  ownerOf,
  relaunchApp,
  signedOutSpace,
  spaceFor,
  takesOverLocalSpace,
  tellOfUnclaimedWork,
  whyNotOpened,
} from './account-space.ts'
import {
  beginToWait,
  describeChange,
  describeFirstWork,
  isRecording,
  isWorkStuck,
  whatIsInTheWay,
} from './before-account-change.ts'
import { setAccountSwitchNotice } from './switch-notice.ts'
import { noteEmail } from './whose-work.ts'

/** Emitted when a change of account has to wait, with the reason as a sentence for the user. */
export const accountWaits = createHook<[sentence: string]>()
/** Emitted when it is certain again which account Ombrel works for, so that new work may begin. */
export const accountSettled = createHook()

export type Busy = AccountResult & { ok: false; busy: true }

const LOOK_MS = 250
const ASK_AGAIN_MS = 5000
const SAY_AGAIN_MS = 10_000
/** All work has ended, and `changeAccount` is changing the account. */
let isChanging = false

/**
 * Runs `change`, which changes the account, as soon as no work of the present account is running. Returns why not when
 * a meeting is being recorded, or when the running work seems to be stuck.
 */
export async function changeAccount<Result>(change: () => Promise<Result>): Promise<Result | Busy> {
  // One change at a time.
  if (runningWork.isWindingDown || runningWork.isAccountChanging) return changingAlready()
  try {
    const busy = await windDown()
    if (busy) return busy
    // If Ombrel ends in the middle of the change, the next start opens no account's data until it is known who is
    // signed in. Storing this also fails on a full disk, before anything has changed.
    chooseSpace(signedOutSpace())
    return await change()
  } finally {
    isChanging = false
    setRunningWork({ isWindingDown: false, isAccountChanging: false })
    // After a failed change, the local service may be signed in to a different account from before.
    if (!runningWork.isRelaunching) {
      if (runningWork.isAccountUnclear) await checkWhoIsSignedIn()
      else settle()
    }
  }
}

async function changingAlready(): Promise<Busy> {
  return { ok: false, busy: true, reason: (await whatIsInTheWay()) ?? describeChange() }
}

async function windDown(): Promise<Busy | null> {
  setRunningWork({ isWindingDown: true })
  beginToWait()
  let saidAt = Number.NEGATIVE_INFINITY
  while (!(await isRecording())) {
    // Another program has signed somebody in, and Ombrel is restarting for them.
    if (runningWork.isRelaunching) return changingAlready()
    if (workUnderWay().length === 0) {
      // There must be no `await` between this check and `isAccountChanging`, or new work could begin in between.
      isChanging = true
      setRunningWork({ isAccountChanging: true })
      return null
    }
    if (isWorkStuck()) return { ok: false, busy: true, reason: describeFirstWork('later') }
    if (Date.now() - saidAt >= SAY_AGAIN_MS) {
      saidAt = Date.now()
      accountWaits.emit(describeFirstWork('goesOn'))
    }
    await delay(LOOK_MS)
  }
  return { ok: false, busy: true }
}

/**
 * Opens the data of an account. An account that is new here takes over the work that was done while nobody was signed
 * in; any other data is opened by a restart. Returns whether Ombrel restarts. `email` names the account in the notice
 * that the user reads afterwards.
 */
export function enterSpace(space: string, email?: string): boolean {
  try {
    if (space === activeSpace()) {
      forgetChoice()
      return false
    }
    if (adoptLocalSpace(space)) return false
    chooseSpace(space)
    // This start could not open the chosen space, and another restart would fail in the same way.
    if (whyNotOpened()) throw whyNotOpened()
    if (email && ownerOf(activeSpace()) === activeSpace()) setAccountSwitchNotice(switchNotice(email))
    if (hasUnclaimedWork(activeSpace())) tellOfUnclaimedWork(activeSpace())
    relaunchApp()
  } catch (error) {
    void tellNotOpened(error)
  }
  return true
}

const switchNotice = (email: string) =>
  textIn(resolveUiLanguage(), {
    en: `Signed in as ${email} — your notes from the previous account stay put and come back when you sign in there again.`,
    zh: `已登录 ${email}——上一个账号的笔记都还在，重新登录那个账号就能看到。`,
  })

const NOT_OPENED = {
  en: {
    message: "Ombrel can't open the data of this account.",
    detail:
      'The disk may be full, or Ombrel may not write to its data folder, ~/.ombrel. Nothing is lost: make some room, then try again.',
    buttons: ['Try again', 'Quit'],
  },
  zh: {
    message: 'Ombrel 打不开这个账号的数据。',
    detail:
      '可能是磁盘满了，或者 Ombrel 没有权限写入数据文件夹 ~/.ombrel。什么都没有丢：清理出一些空间，然后再试。',
    buttons: ['重试', '退出'],
  },
}

/**
 * Tells the user that the account's data can't be opened. Ombrel can't go on with the data of the former account, so it
 * tries again or quits.
 */
async function tellNotOpened(error: unknown): Promise<void> {
  console.error('[userSpace] the data of the account that is signed in could not be opened:', error)
  setRunningWork({ isRelaunching: true })
  const answer = await desktop.dialogs.ask({
    kind: 'error',
    ...NOT_OPENED[resolveUiLanguage()],
    defaultButton: 0,
    cancelButton: 1,
  })
  if (answer === 0) desktop.application.relaunch()
  desktop.application.exit(0)
}

/**
 * Asks the local service who is signed in, until it answers. Before that, nothing is sent in the name of the account
 * that was signed in last.
 */
export async function checkWhoIsSignedIn(): Promise<void> {
  const identity = await readIdentity()
  if (identity) await followIdentity(identity)
  else askAgainSoon()
}

let nextQuestion: NodeJS.Timeout | undefined

function askAgainSoon(): void {
  clearTimeout(nextQuestion)
  nextQuestion = setTimeout(checkWhoIsSignedIn, ASK_AGAIN_MS).unref()
}

let isFollowing = false

/**
 * Opens the data of the account that is signed in, when another account's data is open. A running recording and other
 * work may end first.
 */
export async function followIdentity(identity: Identity): Promise<void> {
  if (isFollowing || runningWork.isRelaunching) return
  const space = spaceWanted(identity)
  if (space === activeSpace()) {
    if (identity.email) noteEmail(space, identity.email)
    if (runningWork.isAccountUnclear && !isChanging) settle()
    return
  }
  // From now on, no work begins and nothing is sent in the name of either account.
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

/**
 * Returns the space that belongs to who is signed in. Users who were signed out without asking for it still see their
 * own data.
 */
function spaceWanted(identity: Identity): string {
  if (!identity.signedIn) return chosenSpace() ?? activeSpace()
  return identity.userId ? spaceFor(identity) : activeSpace()
}

function settle(): void {
  forgetChoice()
  setRunningWork({ isAccountChanging: false, isAccountUnclear: false })
  accountSettled.emit()
}
