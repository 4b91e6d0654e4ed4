import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { Worker, type WorkerOptions } from 'node:worker_threads'

/** Starts a thread of the core. A build makes one file of each, in a folder with the name of its room. */
export function startThread(room: string, name: string, options: WorkerOptions): Worker {
  const path = join(import.meta.dirname, '..', room, name)
  const script = existsSync(`${path}.cjs`) ? `${path}.cjs` : `${path}.ts`
  // What this process was started with is not meant for the thread.
  return new Worker(script, { execArgv: [], ...options })
}
