// What has to end before the account changes, and how the user is told of it.

import { describeWork, msSinceProgress, workUnderWay } from '../foundation/lasting-work.ts'
import { runningWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { getActiveSession } from '../service/active-session.ts'

/** No single step of any work is silent for longer while it still runs. */
const SILENCE_MS = 5 * 60_000

const THEN = {
  en: { goesOn: ' — the account changes once that is done.', later: ' — try again once that is done.' },
  zh: { goesOn: '——完成后会切换账号。', later: '——请等它完成后再试。' },
}

const CHANGING = {
  en: 'Ombrel is changing accounts — try again in a moment.',
  zh: 'Ombrel 正在切换账号——请稍后再试。',
}

const RECORDING = {
  en: 'Somebody else is signed in now — Ombrel opens their data once the recording has ended.',
  zh: '现在登录的是另一个账号——录音结束后，Ombrel 会打开该账号的数据。',
}

/** Since when a change waits for what runs. */
let waitsSince = 0

export function beginToWait(): void {
  waitsSince = Date.now()
}

/** Nobody knows any more whether what runs will ever end. */
export function isSilent(): boolean {
  return Math.min(msSinceProgress(), Date.now() - waitsSince) > SILENCE_MS
}

export function sayFirstWork(then: 'goesOn' | 'later'): string {
  const [kind] = workUnderWay()
  return kind ? describeWork(kind) + THEN[resolveUiLanguage()][then] : sayChanging()
}

export function sayChanging(): string {
  return CHANGING[resolveUiLanguage()]
}

export async function isRecording(): Promise<boolean> {
  const isHere = () => runningWork.isRecording || runningWork.isStartInFlight
  return isHere() || (await getActiveSession()) !== null || isHere()
}

/** What the next look may find gone; null when the account can change now. */
export async function whatIsInTheWay(): Promise<string | null> {
  if (await isRecording()) return RECORDING[resolveUiLanguage()]
  return workUnderWay().length > 0 && !isSilent() ? sayFirstWork('goesOn') : null
}
