// The core's end of a reading thread.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { Reading, ReadingOrder, ReadingReply } from './reading-thread.ts'

const LIMIT_MS = 120_000
const MEMORY_MB = 1024

/** Reads a document without holding anything up. */
export async function readApart(format: ReadingOrder['format'], file: Buffer): Promise<Reading> {
  // A copy, since the thread keeps what it gets.
  const bytes = new Uint8Array(file)
  const thread = new Worker(threadScript(), {
    workerData: { format, bytes } satisfies ReadingOrder,
    transferList: [bytes.buffer],
    resourceLimits: { maxOldGenerationSizeMb: MEMORY_MB },
    // What this process was started with is not meant for the thread.
    execArgv: [],
  })
  const { promise, resolve, reject } = Promise.withResolvers<ReadingReply>()
  const timer = setTimeout(() => reject(new Error('it takes too long to read')), LIMIT_MS)
  thread.once('message', resolve)
  thread.once('error', reject)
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

/** A build makes one file of the thread, in a folder beside the core's. */
function threadScript(): string {
  const built = join(import.meta.dirname, '..', 'documents', 'reading-thread.cjs')
  return existsSync(built) ? built : join(import.meta.dirname, 'reading-thread.ts')
}
