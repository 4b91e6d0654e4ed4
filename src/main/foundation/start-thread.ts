import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { Worker, type WorkerOptions } from 'node:worker_threads'

/**
 * Starts a worker thread. `folder` is the folder of its script in `src/main`. A build has the script there as a `.cjs`
 * file.
 */
export function startThread(folder: string, name: string, options: WorkerOptions): Worker {
  const path = join(import.meta.dirname, '..', folder, name)
  const script = existsSync(`${path}.cjs`) ? `${path}.cjs` : `${path}.ts`
  // `execArgv` is empty because the options that this process was started with are not meant for the thread.
  return new Worker(script, { execArgv: [], ...options })
}
