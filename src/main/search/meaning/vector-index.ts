// Finds pages by their meaning, and keeps the vectors for that up to date. Without it, the search finds pages by their words
// alone.

import { existsSync } from 'node:fs'
import type { KnowledgeScope } from '../../../shared/contract/meetings.ts'
import type { PagePlace, SemanticStatus } from '../../../shared/contract/wiki.ts'
import { pageKey } from '../../../shared/knowledge/page-place.ts'
import { errMsg } from '../../../shared/text.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { embed, stopEmbedding } from './embed.ts'
import { activeModel, bgeMarker, type EmbedModel, MODEL_BGE, MODEL_E5 } from './embedding-models.ts'
import { indexPages } from './index-pages.ts'
import { changeStatus, getSemanticStatus, indexFailed, reportFailure } from './index-status.ts'
import { upgradeModel } from './model-upgrade.ts'
import type { NearChunk } from './stored-vectors.ts'
import { hasIndex, openVectorStore, removeIndex, type VectorStore } from './vector-store.ts'
import type { VectorCalls } from './vector-thread.ts'

/** A page whose meaning is close to that of a question. */
export interface SemanticHit extends PagePlace {
  /** How similar the vectors are. 1 is the most. */
  score: number
  /** The position of the best passage in the page. */
  chunkOffset: number
  /** The heading above that passage. */
  heading?: string
}

const FIRST_PASS_MS = 10_000
const UPGRADE_MS = 90_000
const QUIET_MS = 3000
const EXTRA_PASS_MS = 500
const RETRY_MS = 30 * 60_000

/**
 * The search by meaning was switched off, which isn't a failure. This also happens when Ombrel quits or changes the account.
 */
class SwitchedOff extends Error {}

const isEnabled = () => getSemanticStatus().enabled

function stopUnlessWanted(): void {
  if (!isEnabled()) throw new SwitchedOff()
}

let store: VectorStore | null = null

/**
 * Returns the vectors. Opens them for the first use, since the start of Ombrel shouldn't wait for that, and again if their
 * thread has ended.
 */
async function openStore(): Promise<VectorStore> {
  if (store && !store.hasEnded()) return store
  if (activeModel().id === MODEL_BGE.id) removeIndex(MODEL_E5)
  const opened = openVectorStore(activeModel())
  store = opened
  changeStatus({ chunks: await opened.call('countChunks') })
  return opened
}

function closeStore(reason?: Error): void {
  store?.close(reason)
  store = null
}

/** Whether pages can be found by their meaning now. */
export function semanticAvailable(): boolean {
  const { enabled, phase, chunks } = getSemanticStatus()
  return enabled && phase !== 'error' && chunks > 0
}

const MIN_CHUNKS = 64
const CHUNKS_A_PAGE = 4

/** Returns the pages whose meaning is closest to a question, the best first. */
export async function semanticQuery(
  query: string,
  topK: number,
  scope?: KnowledgeScope,
): Promise<SemanticHit[]> {
  if (!semanticAvailable()) return []
  const vector = await embed('query', query)
  const near = await nearestChunks(vector, Math.max(CHUNKS_A_PAGE * topK, MIN_CHUNKS), scope)
  const best = new Map<string, SemanticHit>()
  // The closest chunks come first, so the first chunk of a page is its best.
  for (const { wiki, relPath, score, offset, heading } of near) {
    const key = pageKey({ wiki, relPath })
    if (best.has(key)) continue
    best.set(key, { wiki, relPath, score, chunkOffset: offset, ...(heading && { heading }) })
  }
  return [...best.values()].slice(0, topK)
}

async function nearestChunks(...question: Parameters<VectorCalls['nearest']>): Promise<NearChunk[]> {
  try {
    const open = await openStore()
    return await open.call('nearest', ...question)
  } catch (error) {
    closeStore()
    scheduleSemanticIndex()
    throw error
  }
}

let nextPass: NodeJS.Timeout | undefined

/** Must be called when pages have changed. Several calls within the delay are handled together. */
export function scheduleSemanticIndex(delayMs = QUIET_MS): void {
  clearTimeout(nextPass)
  nextPass = setTimeout(runPass, delayMs).unref()
}

let isRunning = false
let wantsAnother = false

async function runPass(): Promise<void> {
  if (isRunning) {
    wantsAnother = true
    return
  }
  isRunning = true
  try {
    if (isEnabled()) await followPages()
    for (const model of unusedModels()) await removeDeletedPages(model)
  } catch (error) {
    if (!(error instanceof SwitchedOff)) {
      closeStore()
      // While the search by meaning is switched off, no status may ask the user to try it again.
      if (isEnabled()) reportFailure(error as Error)
      else console.warn(`[semantic] the index may still have deleted pages: ${errMsg(error)}`)
    }
  }
  isRunning = false
  if (wantsAnother) scheduleSemanticIndex(EXTRA_PASS_MS)
  wantsAnother = false
}

/** The models whose index isn't in use: that of the large one may be ready for the next start, and is left alone while it is made. */
function unusedModels(): EmbedModel[] {
  const isInUse = ({ id }: EmbedModel) => id === activeModel().id || !existsSync(bgeMarker())
  return [MODEL_E5, MODEL_BGE].filter((model) => !isEnabled() || !isInUse(model))
}

/** An index that isn't in use only loses what the user has deleted. */
async function removeDeletedPages(model: EmbedModel): Promise<void> {
  if (!hasIndex(model)) return
  const open = openVectorStore(model)
  const embed = () => Promise.reject(new SwitchedOff())
  try {
    await indexPages(open, await listWikiPages(), { embed })
  } catch (error) {
    // A page has a new text. The vectors of deleted pages are gone by then.
    if (!(error instanceof SwitchedOff)) throw error
  } finally {
    open.close()
  }
}

async function followPages(): Promise<void> {
  const open = await openStore()
  const pages = await listWikiPages()
  const totalFiles = pages.length
  let indexedFiles = totalFiles
  await indexPages(open, pages, {
    async embed(text) {
      stopUnlessWanted()
      return embed('passage', text)
    },
    began(due) {
      stopUnlessWanted()
      indexedFiles -= due
      if (due > 0) changeStatus({ phase: 'indexing', error: undefined, totalFiles, indexedFiles })
    },
    pageDone() {
      stopUnlessWanted()
      indexedFiles++
      changeStatus({ phase: 'indexing', download: undefined, indexedFiles })
    },
  })
  stopUnlessWanted()
  const chunks = await open.call('countChunks')
  changeStatus({ phase: 'ready', error: undefined, download: undefined, indexedFiles, totalFiles, chunks })
}

let isRetryPending = false

indexFailed.on(() => {
  if (isRetryPending) return
  isRetryPending = true
  setTimeout(() => {
    isRetryPending = false
    if (isEnabled()) beginAgain()
  }, RETRY_MS).unref()
})

function beginAgain(): void {
  changeStatus({ enabled: true, phase: 'indexing', error: undefined })
  void runPass()
}

export function setSemanticEnabled(enabled: boolean): SemanticStatus {
  if (enabled) beginAgain()
  else {
    changeStatus({ enabled: false, phase: 'off', error: undefined, download: undefined })
    const reason = new SwitchedOff('semantic search disabled')
    stopEmbedding(reason)
    closeStore(reason)
  }
  return getSemanticStatus()
}

export function initSemanticOnStartup(enabled: boolean, delayMs = FIRST_PASS_MS): void {
  changeStatus({ enabled })
  scheduleSemanticIndex(delayMs)
  if (enabled) setTimeout(upgradeModel, UPGRADE_MS).unref()
}

/** Must be called when Ombrel quits. */
export function closeVectorIndex(): void {
  setSemanticEnabled(false)
  clearTimeout(nextPass)
}
