// The core's end of a reading thread.

import { startThread } from '../foundation/start-thread.ts'
import { TOO_LARGE_TO_READ } from './formats/zip-entries.ts'
import type { Reading, ReadingOrder, ReadingReply } from './reading-thread.ts'

/** Without a sign that the thread gets on. */
const LIMIT_MS = 120_000
const MEMORY_MB = 1024

/** Reads a document without holding anything up. */
export async function readApart(format: ReadingOrder['format'], file: Buffer): Promise<Reading> {
  // A copy, since the thread keeps what it gets.
  const bytes = new Uint8Array(file)
  const thread = startThread('documents', 'reading-thread', {
    workerData: { format, bytes } satisfies ReadingOrder,
    transferList: [bytes.buffer],
    resourceLimits: { maxOldGenerationSizeMb: MEMORY_MB },
  })
  const { promise, resolve, reject } = Promise.withResolvers<Exclude<ReadingReply, 'reading'>>()
  const timer = setTimeout(() => reject(new Error('it takes too long to read')), LIMIT_MS)
  thread.on('message', (reply: ReadingReply) => {
    if (reply === 'reading') timer.refresh()
    else resolve(reply)
  })
  thread.once('error', (error: NodeJS.ErrnoException) => {
    reject(error.code === 'ERR_WORKER_OUT_OF_MEMORY' ? new Error(TOO_LARGE_TO_READ) : error)
  })
  thread.once('exit', () => reject(new Error('it could not be read to its end')))
  try {
    const reply = await promise
    if (reply.ok) return reply.reading
    throw Object.assign(new Error(reply.error), { name: reply.name })
  } finally {
    clearTimeout(timer)
    void thread.terminate()
  }
}
