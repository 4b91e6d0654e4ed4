// Work that takes a while and can't simply be repeated. A change of account waits for all of it, and a quit for some of
// it. Code that does such work only has to wrap it in `lastingWork`. Work that isn't wrapped is cut off as by a crash,
// but its mails and files still never end up with another account: see `account/change-account.ts`.

import { refuseDuringAccountChange, runningWork } from './running-work.ts'
import { resolveUiLanguage } from './settings.ts'

/** What the user reads while Ombrel waits for such work. */
const DESCRIPTIONS = {
  answer: { en: 'The assistant is still at work', zh: '助手还在忙' },
  dictation: { en: 'A dictation is still running', zh: '听写还在进行' },
  document: { en: 'A document is still being added to Knowledge', zh: '还有文档正在加入知识库' },
  export: { en: 'Your data is still being exported', zh: '你的数据还在导出' },
  folder: { en: 'Ombrel is still changing files in a workspace', zh: 'Ombrel 还在修改工作区里的文件' },
  memory: { en: 'Ombrel is still noting what to remember', zh: 'Ombrel 还在记下要记住的内容' },
  summary: { en: 'Ombrel is still writing a meeting summary', zh: 'Ombrel 还在写会议纪要' },
  share: { en: 'Ombrel is still sharing something', zh: 'Ombrel 还在分享内容' },
}

export type LastingWork = keyof typeof DESCRIPTIONS

const underWay = new Set<{ kind: LastingWork; outcome: Promise<boolean> }>()
let progressAt = 0

/**
 * Does work that a quit or a change of account may wait for. While the account is changing, throws an error that the
 * user may read instead of beginning the work.
 */
export async function lastingWork<Result>(kind: LastingWork, work: () => Promise<Result>): Promise<Result> {
  refuseDuringAccountChange()
  const working = work()
  const outcome = working.then(
    () => true,
    () => false,
  )
  const own = { kind, outcome }
  underWay.add(own)
  markProgress()
  try {
    return await working
  } finally {
    underWay.delete(own)
    markProgress()
  }
}

/** To be called between the steps of long work: it is waited for as long as it makes progress. */
export function markProgress(): void {
  progressAt = Date.now()
}

export function msSinceProgress(): number {
  return Date.now() - progressAt
}

/** Returns the kinds of work that are running now. */
export function workUnderWay(): LastingWork[] {
  const kinds = new Set([...underWay].map(({ kind }) => kind))
  if (runningWork.summariesBeingWritten.length > 0) kinds.add('summary')
  if (runningWork.isDictating) kinds.add('dictation')
  if (runningWork.isSendingNotes) kinds.add('share')
  return [...kinds]
}

/** Waits until the work of these kinds that is running now has ended. Returns whether all of it succeeded. */
export async function waitForEnd(kinds: readonly LastingWork[]): Promise<boolean> {
  const waitedFor = [...underWay].filter(({ kind }) => kinds.includes(kind))
  const outcomes = await Promise.all(waitedFor.map(({ outcome }) => outcome))
  return outcomes.every((wentWell) => wentWell)
}

export function describeWork(kind: LastingWork): string {
  return DESCRIPTIONS[kind][resolveUiLanguage()]
}
