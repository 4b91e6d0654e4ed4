// The status of the search by meaning: whether it can be used, and how many pages it knows. The settings show it.

import { rm } from 'node:fs/promises'
import type { SemanticStatus } from '../../../shared/contract/wiki.ts'
import { createHook } from '../../foundation/hook.ts'
import { pushToAll } from '../../windows/push.ts'
import { ModelNotLoaded } from './embedder.ts'
import { modelsFolder } from './embedding-models.ts'

const status: SemanticStatus = { enabled: false, phase: 'off', indexedFiles: 0, totalFiles: 0, chunks: 0 }

/** Is emitted when something has failed that may work at a later attempt. */
export const indexFailed = createHook()

export function getSemanticStatus(): SemanticStatus {
  return { ...status }
}

export function changeStatus(changes: Partial<SemanticStatus>): void {
  Object.assign(status, changes)
  pushToAll('wiki:semantic-status', getSemanticStatus())
}

export function reportFailure(error: Error): void {
  if (!status.enabled) return
  const isInit = error instanceof ModelNotLoaded
  console.error(`[semantic] ${isInit ? 'init' : 'index'} failed: ${error.message}`)
  changeStatus({ phase: 'error', error: error.message, download: undefined })
  if (isInit && error.isDamaged) void removeModels()
  indexFailed.emit()
}

let hasRemovedModels = false

/**
 * Removes the files of a damaged model, so that the next attempt downloads them again. Does so only once while Ombrel runs:
 * a model that is too large for this computer would otherwise be downloaded again and again.
 */
async function removeModels(): Promise<void> {
  if (hasRemovedModels) return
  hasRemovedModels = true
  await rm(modelsFolder(), { recursive: true, force: true }).catch(() => {})
}
