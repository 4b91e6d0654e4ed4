// Starts the thread that has the vectors of all pages, so that the core can call it.

import { createHash } from 'node:crypto'
import { existsSync, mkdirSync } from 'node:fs'
import { dataPath } from '../../foundation/data-folder.ts'
import { MODEL_HUB_URL } from '../../foundation/network/addresses.ts'
import { startThread } from '../../foundation/start-thread.ts'
import { type CalledThread, callThread } from '../../foundation/thread-calls.ts'
import type { EmbedModel } from './embedding-models.ts'
import { removeVectorFile } from './remove-vector-file.ts'
import type { VectorFile } from './vector-file.ts'
import type { VectorCalls } from './vector-thread.ts'

export type VectorStore = CalledThread<VectorCalls>

export function openVectorStore(model: EmbedModel): VectorStore {
  mkdirSync(dataPath('index'), { recursive: true })
  const thread = startThread('search/meaning', 'vector-thread', {
    workerData: fileOf(model),
    // Each question reads thousands of vectors that are not needed afterwards. With more room, they would pile up in memory.
    resourceLimits: { maxYoungGenerationSizeMb: 4 },
  })
  const store = callThread<VectorCalls>(thread)
  void store.call('damage').then(
    (damage) => damage && console.warn(`[semantic] the index is damaged and begins anew: ${damage}`),
    () => {},
  )
  return store
}

export function hasIndex(model: EmbedModel): boolean {
  return existsSync(fileOf(model).path)
}

export function removeIndex(model: EmbedModel): void {
  removeVectorFile(fileOf(model).path)
}

function fileOf({ id, mark, databaseFile, dims }: EmbedModel): VectorFile {
  // Vectors can't be compared if they come from the model of another hub, or were made in another way.
  const maker = MODEL_HUB_URL + (mark === id ? '' : mark)
  const number = createHash('sha1').update(maker).digest().readUInt32BE() >>> 2
  // Worked out in another way, it would throw away everybody's vectors, which take hours to make.
  return { path: dataPath('index', databaseFile), dims, version: -1 - number }
}
