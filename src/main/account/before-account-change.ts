// What has to end before the account can change, and what the user reads meanwhile.

import {
  ACCOUNT_CHANGES,
  describeWork,
  isRecordingOn,
  isUnderWay,
  msSinceProgress,
  workUnderWay,
} from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { getActiveSession } from '../service/active-session.ts'

/** Work that has made no progress for longer is taken to be stuck, since no single step of it takes so long. */
const LONGEST_STEP_MS = 5 * 60_000
/** A model may take ten minutes for the summary of a long meeting. */
const LONGEST_SUMMARY_STEP_MS = 11 * 60_000

const THEN = {
  en: { goesOn: ' — the account changes once that is done.', later: ' — try again once that is done.' },
  zh: { goesOn: '——完成后会切换账号。', later: '——请等它完成后再试。' },
}

const RECORDING = {
  en: 'Somebody else is signed in now — Ombrel opens their data once the recording has ended.',
  zh: '现在登录的是另一个账号——录音结束后，Ombrel 会打开该账号的数据。',
}

/** When the change of account began to wait for running work. */
let waitsSince = 0

export function beginToWait(): void {
  waitsSince = Date.now()
}

/** Returns whether the running work seems to be stuck. Waiting for it may then never end. */
export function isWorkStuck(): boolean {
  const longest = isUnderWay('summary') ? LONGEST_SUMMARY_STEP_MS : LONGEST_STEP_MS
  return Math.min(msSinceProgress(), Date.now() - waitsSince) > longest
}

export function describeFirstWork(then: 'goesOn' | 'later'): string {
  const [kind] = workUnderWay()
  const language = resolveUiLanguage()
  return kind ? describeWork(kind)[language] + THEN[language][then] : describeChange()
}

export function describeChange(): string {
  return ACCOUNT_CHANGES[resolveUiLanguage()]
}

export async function isRecording(): Promise<boolean> {
  return isRecordingOn() || (await getActiveSession()) !== null || isRecordingOn()
}

/**
 * Returns what a change of account still has to wait for, as a sentence for the user; null when the account can change
 * now.
 */
export async function whatIsInTheWay(): Promise<string | null> {
  if (await isRecording()) return RECORDING[resolveUiLanguage()]
  return workUnderWay().length > 0 && !isWorkStuck() ? describeFirstWork('goesOn') : null
}
