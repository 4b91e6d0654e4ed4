// What is running now and must not be cut off: no restart interrupts a recording, for example, and nothing begins while
// the account is changing. The rooms above record here what they are doing, and everybody may read it. Quitting,
// updating and changing the account ask this module what they have to wait for.

import type { Texts } from '../../shared/interface-language.ts'
import { ErrorForUser } from './error-for-user.ts'

interface RunningWork {
  /** A recording is running, according to the latest answer of the local service. */
  isRecording: boolean
  isStartInFlight: boolean
  /** The user is in a call, whether it is recorded or not. */
  isInCall: boolean
  /** The account will change as soon as nothing is running. Until then, only what the user asks for begins. */
  isWindingDown: boolean
  /** The account is changing, or another program has changed it. Nothing that belongs to an account may begin. */
  isAccountChanging: boolean
  /** It isn't known yet whether the local service is signed in to the account whose data is open here. */
  isAccountUnclear: boolean
  /** The application is about to restart, perhaps with another account's data. */
  isRelaunching: boolean
}

const work: RunningWork = {
  isRecording: false,
  isStartInFlight: false,
  isInCall: false,
  isWindingDown: false,
  isAccountChanging: false,
  isAccountUnclear: false,
  isRelaunching: false,
}

export const runningWork: Readonly<RunningWork> = work

export function setRunningWork(changes: Partial<RunningWork>): void {
  Object.assign(work, changes)
}

/** The kinds of work that take a while and can't simply be repeated, and what the user reads while Ombrel waits. */
const DESCRIPTIONS = {
  answer: { en: 'The assistant is still at work', zh: '助理还在忙' },
  dictation: { en: 'A dictation is still running', zh: '听写还在进行' },
  document: { en: 'A document is still being added to Knowledge', zh: '还有文档正在加入知识库' },
  export: { en: 'Your data is still being exported', zh: '你的数据还在导出' },
  folder: { en: 'Ombrel is still changing files in a workspace', zh: 'Ombrel 还在修改工作区里的文件' },
  memory: { en: 'Ombrel is still noting what to remember', zh: 'Ombrel 还在记下要记住的内容' },
  notes: { en: 'Ombrel is still sending your meeting notes', zh: 'Ombrel 还在发送会议纪要' },
  share: { en: 'Ombrel is still sharing something', zh: 'Ombrel 还在分享内容' },
  summary: { en: 'Ombrel is still writing a meeting summary', zh: 'Ombrel 还在写会议纪要' },
} satisfies Record<string, Texts>

export type LastingWork = keyof typeof DESCRIPTIONS

export function describeWork(kind: LastingWork): Texts {
  return DESCRIPTIONS[kind]
}

interface WorkUnderWay {
  kind: LastingWork
  /** What it is about, such as the id of a meeting. */
  about: string
  outcome: Promise<boolean>
}

const underWay = new Set<WorkUnderWay>()
let progressAt = 0

/**
 * Does work that an update and a change of account wait for, and a quit for most kinds of it. While the account is
 * changing, throws an error that the user may read instead of beginning the work. Work that isn't wrapped in this is cut
 * off as by a crash, but its mails and files still never end up with another account: see `account/change-account.ts`.
 */
export async function lastingWork<Result>(kind: LastingWork, doWork: () => Promise<Result>): Promise<Result> {
  refuseDuringAccountChange()
  const end = beginWork(kind)
  try {
    const result = await doWork()
    end()
    return result
  } catch (error) {
    end(false)
    throw error
  }
}

/** Records that such work has begun. For work that isn't one function; the rest uses `lastingWork`. */
export function beginWork(kind: LastingWork, about = ''): (wentWell?: boolean) => void {
  const { promise: outcome, resolve } = Promise.withResolvers<boolean>()
  const own = { kind, about, outcome }
  underWay.add(own)
  markProgress()
  return (wentWell = true) => {
    underWay.delete(own)
    markProgress()
    resolve(wentWell)
  }
}

/** To be called between the steps of long work: it is waited for as long as it makes progress. */
export function markProgress(): void {
  progressAt = Date.now()
}

export function msSinceProgress(): number {
  return Date.now() - progressAt
}

/** Returns the kinds of work that are running now, the one that began first before the others. */
export function workUnderWay(): LastingWork[] {
  return [...new Set([...underWay].map(({ kind }) => kind))]
}

export function isUnderWay(wanted: LastingWork, subject?: string): boolean {
  return [...underWay].some(({ kind, about }) => kind === wanted && (subject ?? about) === about)
}

/** Waits until the work of these kinds that is running now has ended. Returns whether all of it succeeded. */
export async function waitForEnd(kinds: readonly LastingWork[]): Promise<boolean> {
  const waitedFor = [...underWay].filter(({ kind }) => kinds.includes(kind))
  const outcomes = await Promise.all(waitedFor.map(({ outcome }) => outcome))
  return outcomes.every((wentWell) => wentWell)
}

export const ACCOUNT_CHANGES: Texts = {
  en: 'Ombrel is changing accounts — try again in a moment.',
  zh: 'Ombrel 正在切换账号——请稍后再试。',
}

/** Throws while the account is changing: what begins then could end up with the wrong account. */
export function refuseDuringAccountChange(): void {
  if (isAccountLeaving()) throw new ErrorForUser(ACCOUNT_CHANGES)
}

export function isAccountLeaving(): boolean {
  return work.isAccountChanging || work.isRelaunching
}

/** Returns whether work that nobody has asked for may begin now. It can be done later instead. */
export function mayBeginUnasked(): boolean {
  return !work.isWindingDown && !isAccountLeaving()
}

/** Returns whether a meeting is being recorded, or is about to be. */
export function isRecordingOn(): boolean {
  return work.isRecording || work.isStartInFlight
}

/** Returns whether the user is in a meeting, when nothing that can wait should disturb them. */
export function isUserBusy(): boolean {
  return work.isRecording || work.isInCall
}
