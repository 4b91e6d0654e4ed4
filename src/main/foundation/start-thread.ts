import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { Worker, type WorkerOptions } from 'node:worker_threads'

/** Starts a thread of the core. `folder` is where its script stands in the core; a build has one file of each there. */
export function startThread(folder: string, name: string, options: WorkerOptions): Worker {
  const path = join(import.meta.dirname, '..', folder, name)
  const script = existsSync(`${path}.cjs`) ? `${path}.cjs` : `${path}.ts`
  // What this process was started with is not meant for the thread.
  return new Worker(script, { execArgv: [], ...options })
}
