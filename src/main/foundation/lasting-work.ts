// Work that takes its time and can't be begun again: it has to end before the application does, and before another account
// takes over. Whoever does such work wraps it in `lastingWork`, and that is all. What forgets to is cut off like by a crash,
// and its mail and its files still never become another account's: see `account/change-account.ts`.

import { refuseDuringAccountChange, runningWork } from './running-work.ts'
import { resolveUiLanguage } from './settings.ts'

/** What the user reads of work that is waited for. */
const SAYS = {
  answer: { en: 'The assistant is still at work', zh: '助手还在忙' },
  dictation: { en: 'A dictation is still running', zh: '听写还在进行' },
  document: { en: 'A document is still being added to Knowledge', zh: '还有文档正在加入知识库' },
  export: { en: 'Your data is still being exported', zh: '你的数据还在导出' },
  memory: { en: 'Ombrel is still noting what to remember', zh: 'Ombrel 还在记下要记住的内容' },
  minutes: { en: 'Ombrel is still writing a meeting summary', zh: 'Ombrel 还在写会议总结' },
  share: { en: 'Ombrel is still sharing something', zh: 'Ombrel 还在分享内容' },
}

export type LastingWork = keyof typeof SAYS

const underWay = new Set<{ kind: LastingWork; outcome: Promise<boolean> }>()
let heardAt = 0

/** Does work that is waited for. Throws a sentence for the user, and has not begun it, while the account changes. */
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

/** For work with many steps: it may take as long as it likes, as long as something is heard of it. */
export function markProgress(): void {
  heardAt = Date.now()
}

export function silentForMs(): number {
  return Date.now() - heardAt
}

/** What runs, one of each kind. */
export function workUnderWay(): LastingWork[] {
  const kinds = new Set([...underWay].map(({ kind }) => kind))
  if (runningWork.finalizing.length > 0) kinds.add('minutes')
  if (runningWork.isDictating) kinds.add('dictation')
  if (runningWork.isSendingNotes) kinds.add('share')
  return [...kinds]
}

/** Waits until what runs now of these kinds has ended; answers whether all of it went well. */
export async function haveEnded(kinds: readonly LastingWork[]): Promise<boolean> {
  const waitedFor = [...underWay].filter(({ kind }) => kinds.includes(kind))
  const outcomes = await Promise.all(waitedFor.map(({ outcome }) => outcome))
  return outcomes.every((wentWell) => wentWell)
}

export function sayUnderWay(kind: LastingWork): string {
  return SAYS[kind][resolveUiLanguage()]
}
