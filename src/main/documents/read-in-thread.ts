// Starts a thread that reads a document, and waits for its result.

import { resolveUiLanguage } from '../foundation/settings.ts'
import { startThread } from '../foundation/start-thread.ts'
import { flawed } from './formats/zip-entries.ts'
import type { DocumentContent, ReadingReply, ReadingTask } from './reading-thread.ts'

/** How long the thread may take without a sign of progress. */
const LIMIT_MS = 120_000
const MEMORY_MB = 1024

/** Reads a document without blocking the core. Throws an error if that takes too long or too much memory. */
export async function readInThread(format: ReadingTask['format'], file: Buffer): Promise<DocumentContent> {
  // The bytes are moved to the thread, not shared with it, so this has to be a copy.
  const bytes = new Uint8Array(file)
  const thread = startThread('documents', 'reading-thread', {
    workerData: { format, bytes, language: resolveUiLanguage() } satisfies ReadingTask,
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
    reject(error.code === 'ERR_WORKER_OUT_OF_MEMORY' ? flawed('too-large') : error)
  })
  thread.once('exit', () => reject(new Error('it could not be read to the end')))
  try {
    const reply = await promise
    if (reply.ok) return reply.content
    throw Object.assign(new Error(reply.error), { name: reply.name })
  } finally {
    clearTimeout(timer)
    void thread.terminate()
  }
}
