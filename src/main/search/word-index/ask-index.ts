// Starts the thread that runs the index of words, and sends it questions.

import type { Worker } from 'node:worker_threads'
import { startThread } from '../../foundation/start-thread.ts'
import type { IndexAnswers, IndexQuestion, IndexReply } from './index-thread.ts'

export interface IndexThread {
  /** The file that the index is kept in. */
  file: string
  ask<Question extends IndexQuestion>(question: Question): Promise<IndexAnswers[Question['ask']]>
  /** True after `end` or a failure. Questions then fail, and a new thread is needed. */
  hasEnded(): boolean
  end(): void
}

interface Waiting {
  resolve(answer: never): void
  reject(error: Error): void
}

/** `left` is called with the number of pages that are still to be read, while there are many. */
export function startIndexThread(file: string, left: (count: number) => void): IndexThread {
  const worker: Worker = startThread('search/word-index', 'index-thread', { workerData: file })
  worker.unref()
  const waiting = new Map<number, Waiting>()
  let lastId = 0
  let endedFor: Error | null = null

  function end(reason: Error): void {
    endedFor ??= reason
    for (const { reject } of waiting.values()) reject(endedFor)
    waiting.clear()
    void worker.terminate()
  }

  worker.on('message', (reply: IndexReply) => {
    if ('left' in reply) return left(reply.left)
    const asked = waiting.get(reply.id)
    waiting.delete(reply.id)
    if ('error' in reply) asked?.reject(new Error(reply.error))
    else asked?.resolve(reply.answer as never)
  })
  worker.on('error', (error) => end(error as Error))
  worker.on('exit', (code) => end(new Error(`the index of words ended (${code})`)))

  return {
    file,
    ask(question) {
      if (endedFor) return Promise.reject(endedFor)
      const id = ++lastId
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject })
        worker.postMessage({ id, ...question })
      })
    },
    hasEnded: () => endedFor !== null,
    end: () => end(new Error('the index of words is closed')),
  }
}
