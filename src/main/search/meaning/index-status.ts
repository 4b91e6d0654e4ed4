// How far the search by meaning is, for the pages that show it and for whoever asks whether it can be used.

import { rm } from 'node:fs/promises'
import type { SemanticStatus } from '../../../shared/contract/knowledge.ts'
import { createHook } from '../../foundation/hook.ts'
import { pushToAll } from '../../windows/push.ts'
import { ModelNotLoaded } from './embedder.ts'
import { modelsFolder } from './embedding-models.ts'

const status: SemanticStatus = { enabled: false, phase: 'off', indexedFiles: 0, totalFiles: 0, chunks: 0 }

/** Something went wrong that a later attempt may mend. */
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
  if (isInit && error.isDamaged) void fetchAnew()
  indexFailed.emit()
}

let hasWiped = false

/**
 * Files that make no model are fetched again, once in a run: a model that this machine can't hold would otherwise be
 * fetched for ever. Without a network nothing is damaged, and half a download is kept.
 */
async function fetchAnew(): Promise<void> {
  if (hasWiped) return
  hasWiped = true
  await rm(modelsFolder(), { recursive: true, force: true }).catch(() => {})
}
