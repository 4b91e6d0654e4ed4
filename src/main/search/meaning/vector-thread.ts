// The thread that has the vectors of all pages: after years there are hundreds of thousands, and each question is compared
// with all.

import { workerData } from 'node:worker_threads'
import { answerCalls } from '../../foundation/thread-calls.ts'
import type { StoredVectors } from './stored-vectors.ts'
import { isDamaged, openVectorFile, type VectorFile } from './vector-file.ts'

export interface VectorCalls extends StoredVectors {
  /** What was wrong with the file that had to begin anew; null when nothing was. */
  damage(): string | null
}

const { vectors, damage, remove } = openVectorFile(workerData as VectorFile)

answerCalls<VectorCalls>({ ...vectors, damage: () => damage }, (error) => {
  // Only a question reads whole vectors, and so finds out that some of them are damaged. The next thread begins anew.
  if (isDamaged(error)) remove()
})
