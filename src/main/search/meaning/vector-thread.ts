// The thread that has the vectors of all pages. After years there are hundreds of thousands, and comparing a question with all
// of them would block the core.

import { workerData } from 'node:worker_threads'
import { answerCalls } from '../../foundation/thread-calls.ts'
import type { StoredVectors } from './stored-vectors.ts'
import { isDamaged, openVectorFile, type VectorFile } from './vector-file.ts'

export interface VectorCalls extends StoredVectors {
  /** Returns what was wrong with a damaged file that was replaced, or null. */
  damage(): string | null
}

const { vectors, damage, remove } = openVectorFile(workerData as VectorFile)

answerCalls<VectorCalls>({ ...vectors, damage: () => damage }, (error) => {
  // Damaged vectors are only noticed when a question reads them. The next thread then begins with an empty file.
  if (isDamaged(error)) remove()
})
