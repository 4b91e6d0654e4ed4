// Starts the thread that turns texts into vectors, sends it the texts, and notices when it hangs or ends.

import { startThread } from '../../foundation/start-thread.ts'
import type { EmbedModel } from './embedding-models.ts'
import type { EmbedderOrder, EmbedReply } from './embedding-thread.ts'

export class ModelNotLoaded extends Error {
  /** Whether all files of the model were downloaded, and at least one of them can't be used. */
  readonly isDamaged: boolean

  constructor(message: string, isDamaged: boolean) {
    super(message)
    this.isDamaged = isDamaged
  }
}

export interface Embedder {
  /**
   * Returns the vector of a text, which has the length 1. There is no call for several texts: it wouldn't be faster, and a
   * question would have to wait for all of them.
   */
  embed(text: string): Promise<Float32Array>
  /** Ends the thread. Calls that still wait for their vectors are rejected with `reason`. */
  end(reason: Error): void
}

interface Listeners {
  /** Gets how much of a file of the model has been downloaded, in percent. */
  downloading(percent: number): void
  /** Is called when the thread has failed or was ended because it didn't answer, but not after `end`. */
  ended(error: Error): void
}

interface Job {
  /** Restarts the time limit. */
  touch(): void
  resolve(vector: Float32Array): void
  reject(error: Error): void
}

const JOB_TIMEOUT_MS = 120_000
/** When a timer runs later than this, the computer was asleep, and so was the thread. */
const SLEPT_MS = JOB_TIMEOUT_MS + 10_000

export function startEmbedder(model: EmbedModel, listeners: Listeners): Embedder {
  const worker = startThread('search/meaning', 'embedding-thread', {
    workerData: { repository: model.repository, pooling: model.pooling } satisfies EmbedderOrder,
  })
  worker.unref()
  const jobs = new Map<number, Job>()
  let lastId = 0
  let endedFor: Error | null = null

  function end(reason: Error): void {
    if (endedFor) return
    endedFor = reason
    for (const job of jobs.values()) job.reject(reason)
    jobs.clear()
    void worker.terminate()
  }

  function endByItself(error: Error): void {
    if (endedFor) return
    end(error)
    listeners.ended(error)
  }

  worker.on('message', (reply: EmbedReply) => {
    if (endedFor) return
    if ('type' in reply) {
      for (const job of jobs.values()) job.touch()
      return listeners.downloading(Math.round(reply.progress))
    }
    const job = jobs.get(reply.id)
    jobs.delete(reply.id)
    if (!reply.ok) {
      const { error, init, isDamaged = false } = reply
      job?.reject(init ? new ModelNotLoaded(error, isDamaged) : new Error(error))
    } else if (reply.vector.length !== model.dims) {
      job?.reject(new Error(`unexpected embedding dims ${reply.vector.length}`))
    } else {
      job?.resolve(reply.vector)
    }
  })
  worker.on('error', (error) => endByItself(error as Error))
  worker.on('exit', (code) => endByItself(new Error(`embed worker exited (${code})`)))

  return {
    async embed(text) {
      if (endedFor) throw endedFor
      const id = ++lastId
      return new Promise((resolve, reject) => {
        let touchedAt = Date.now()
        const touch = () => {
          touchedAt = Date.now()
          timer.refresh()
        }
        const timeOut = () => {
          if (Date.now() - touchedAt > SLEPT_MS) return touch()
          jobs.delete(id)
          reject(new Error(`embed worker did not answer within ${JOB_TIMEOUT_MS / 1000}s`))
          endByItself(new Error('embed worker unresponsive'))
        }
        const timer = setTimeout(timeOut, JOB_TIMEOUT_MS).unref()
        jobs.set(id, {
          touch,
          resolve(vector) {
            clearTimeout(timer)
            resolve(vector)
          },
          reject(error) {
            clearTimeout(timer)
            reject(error)
          },
        })
        worker.postMessage({ id, text })
      })
    },
    end,
  }
}
