// The thread that runs the index of words, since reading thousands of pages or ranking by many words would block the core.

import { workerData } from 'node:worker_threads'
import { answerCalls, reportToCore } from '../../foundation/thread-calls.ts'
import type { WordHit } from './find-words.ts'
import { UselessIndex } from './index-file.ts'
import { openWordIndex, type PageFile, type WordIndex } from './word-index.ts'

export interface IndexCalls {
  /** Adds pages, and removes those with the numbers in `gone`. The first call must pass all pages. */
  update(added: PageFile[], gone: number[]): Promise<void>
  find(...question: Parameters<WordIndex['find']>): Promise<WordHit[]>
  pagesWith(...question: Parameters<WordIndex['pagesWith']>): Promise<number[]>
}

const index = openWordIndex(workerData as string)

/** Changes of the index run one after the other. Questions don't wait for them. */
let lastChange: Promise<unknown> = Promise.resolve()

function inTurn(change: () => Promise<void>): Promise<void> {
  const changed = lastChange.then(change)
  lastChange = changed.catch(() => {})
  return changed
}

answerCalls<IndexCalls>({
  update: (added, gone) => inTurn(() => index.update(added, gone, createProgressReport())),
  find: (...question) => mendIfDamaged(() => index.find(...question)),
  pagesWith: (...question) => mendIfDamaged(() => index.pagesWith(...question)),
})

/** Answers a question. If the file of the index turns out to be damaged, mends it and tries again. */
async function mendIfDamaged<Answer>(answer: () => Answer): Promise<Answer> {
  try {
    return answer()
  } catch (error) {
    if (!(error instanceof UselessIndex)) throw error
    await inTurn(index.mend)
    return answer()
  }
}

const REPORT_MS = 500
/** Fewer pages than this are read before anybody could see the number. */
const MANY_LEFT = 5

/** Returns a function that tells the core now and then how many pages are still to be read. */
function createProgressReport(): (left: number) => void {
  let reportedAt = performance.now()
  return (left) => {
    if (left < MANY_LEFT || performance.now() - reportedAt < REPORT_MS) return
    reportedAt = performance.now()
    reportToCore(left)
  }
}
