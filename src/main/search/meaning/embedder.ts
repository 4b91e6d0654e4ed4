// The core's end of an embedding thread: sends texts, and hears when the thread hangs or dies.

import { startThread } from '../../foundation/start-thread.ts'
import type { EmbedModel } from './embedding-models.ts'
import type { EmbedderOrder, EmbedReply } from './embedding-thread.ts'

/** The model could not be loaded. */
export class ModelNotLoaded extends Error {
  /** All its files are here, and at least one of them is of no use. */
  readonly isDamaged: boolean

  constructor(message: string, isDamaged: boolean) {
    super(message)
    this.isDamaged = isDamaged
  }
}

export interface Embedder {
  /** A vector of length 1. Texts are taken one by one: together they need as long, and a question waits for all. */
  embed(text: string): Promise<Float32Array>
  /** Ends the thread; whoever still waits for vectors hears this reason. */
  end(reason: Error): void
}

interface Listeners {
  /** How many percent of one of the model's files are here. */
  downloading(percent: number): void
  /** The thread has ended by itself; nothing more comes of it. */
  ended(error: Error): void
}

interface Job {
  /** Gives the thread its whole time again. */
  touch(): void
  resolve(vector: Float32Array): void
  reject(error: Error): void
}

const JOB_TIMEOUT_MS = 120_000
/** A timer that comes later than this by the clock has slept with the machine, and so has the thread. */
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
