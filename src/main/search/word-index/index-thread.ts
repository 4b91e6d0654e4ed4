// The thread that runs the index of words, since reading thousands of pages or ranking by many words would block the core.

import { parentPort, workerData } from 'node:worker_threads'
import { errMsg } from '../../../shared/text.ts'
import type { Term } from '../term-lists.ts'
import { UselessIndex } from './index-file.ts'
import { openWordIndex, type PageFile, type WordHit } from './word-index.ts'

export type IndexQuestion =
  | { ask: 'update'; added: PageFile[]; gone: number[] }
  | { ask: 'find'; terms: Term[]; limit: number; wanted?: Set<number> }
  | { ask: 'pagesWith'; anyOf: Term[][] }

export interface IndexAnswers {
  update: null
  find: WordHit[]
  pagesWith: number[]
}

export type IndexReply =
  | { id: number; answer: IndexAnswers[keyof IndexAnswers] }
  | { id: number; error: string }
  /** How many pages are still to be read. */
  | { left: number }

const port = parentPort!
const say = (reply: IndexReply) => port.postMessage(reply)
const index = openWordIndex(workerData as string)

/** Changes of the index run one after the other. Questions don't wait for them. */
let last: Promise<unknown> = Promise.resolve()

function inTurn(change: () => Promise<void>): Promise<void> {
  const changed = last.then(change)
  last = changed.catch(() => {})
  return changed
}

port.on('message', async ({ id, ...question }: IndexQuestion & { id: number }) => {
  try {
    say({ id, answer: await answer(question) })
  } catch (error) {
    say({ id, error: errMsg(error) })
  }
})

async function answer(question: IndexQuestion): Promise<IndexAnswers[keyof IndexAnswers]> {
  if (question.ask === 'update') {
    await inTurn(() => index.update(question.added, question.gone, tellLeft()))
    return null
  }
  try {
    return look(question)
  } catch (error) {
    if (!(error instanceof UselessIndex)) throw error
    await inTurn(index.mend)
    return look(question)
  }
}

function look(question: Exclude<IndexQuestion, { ask: 'update' }>): WordHit[] | number[] {
  return question.ask === 'find'
    ? index.find(question.terms, question.limit, question.wanted)
    : index.pagesWith(question.anyOf)
}

const TELL_MS = 500
/** Fewer pages are read before anybody could be told. */
const MANY_LEFT = 5

function tellLeft(): (left: number) => void {
  let told = performance.now()
  return (left) => {
    if (left < MANY_LEFT || performance.now() - told < TELL_MS) return
    told = performance.now()
    say({ left })
  }
}
