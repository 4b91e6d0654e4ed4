// Prepares the change from the small model to the large one, which finds more. Soon after the start, it is downloaded, tried and used for
// a new index. The vectors of all pages can take hours, so the work stops during meetings, and goes slowly unless the user is away. The
// next start of Ombrel after that uses the new model and its index. Other accounts on this computer get their own index when they are used.

import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { desktop } from '../../../platform/desktop.ts'
import { errMsg } from '../../../shared/text.ts'
import { number, record } from '../../../shared/untrusted.ts'
import { writeFileAtomicSync } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { delay } from '../../foundation/delay.ts'
import { readJson } from '../../foundation/read-text.ts'
import { isUserBusy } from '../../foundation/running-work.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { type Embedder, startEmbedder } from './embedder.ts'
import { activeModel, bgeMarker, MODEL_BGE, modelsFolder } from './embedding-models.ts'
import { indexPages } from './index-pages.ts'
import { getSemanticStatus } from './index-status.ts'
import { manifestPath, readManifest } from './model-files.ts'
import { openVectorStore } from './vector-store.ts'

const RETRY_DELAYS_MS = [10, 30, 60].map((minutes) => minutes * 60_000)
const REPAIR_AFTER_FAILURES = 3
const AWAY_SECONDS = 5 * 60
/** While the user is there, the model rests so many times longer than it works. */
const REST = 4
const LOOK_MS = 60_000
const WATCH_MS = 2000

/** A meeting has begun. This isn't a failure, and the next attempt continues from here. */
class Interrupted extends Error {}

let isRunning = false

export async function upgradeModel(): Promise<void> {
  if (isRunning) return
  isRunning = true
  let attempt = 0
  while (await isFree()) {
    try {
      await tryLargeModel(attempt)
      break
    } catch (error) {
      if (error instanceof Interrupted) continue
      saveFailureCount(failureCount() + 1)
      const wait = RETRY_DELAYS_MS[attempt++]
      const next = wait ? `retrying in ${wait / 60_000}min` : 'giving up this session; next launch retries'
      console.warn(`[semantic] bge-m3 shadow failed (${errMsg(error)}) — ${next}`)
      if (!wait) break
      await delay(wait)
    }
  }
  isRunning = false
}

function isWanted(): boolean {
  return getSemanticStatus().enabled && activeModel().id !== MODEL_BGE.id && !existsSync(bgeMarker())
}

/** Waits until no meeting is running. Returns false if the large model is no longer wanted. */
async function isFree(): Promise<boolean> {
  while (isWanted() && isUserBusy()) await delay(LOOK_MS)
  return isWanted()
}

async function tryLargeModel(attempt: number): Promise<void> {
  if (failureCount() >= REPAIR_AFTER_FAILURES) {
    purgeFiles()
    saveFailureCount(0)
  }
  console.log(`[semantic] shadow-downloading bge-m3 (attempt ${attempt + 1})…`)
  let logged = -10
  const embedder = startEmbedder(MODEL_BGE, {
    downloading(percent) {
      if (percent < logged + 10) return
      logged = percent
      console.log(`[semantic] bge-m3 download ${percent}%`)
    },
    // The calls that wait for vectors are rejected with the reason, so nothing has to be done here.
    ended: () => {},
  })
  const watch = setInterval(() => {
    if (isUserBusy() || !isWanted()) embedder.end(new Interrupted())
  }, WATCH_MS)
  try {
    await makeIndex(embedder)
  } finally {
    clearInterval(watch)
    embedder.end(new Interrupted())
  }
  saveFailureCount(0)
  try {
    writeFileAtomicSync(bgeMarker(), new Date().toISOString())
    console.log('[semantic] bge-m3 ready — switching at next launch')
  } catch (error) {
    console.error('[semantic] could not write bge-m3 marker:', error)
  }
}

async function makeIndex({ embed }: Embedder): Promise<void> {
  // Checks that the model works on this computer, even if there are no pages.
  await embed('warmup')
  const store = openVectorStore(MODEL_BGE)
  try {
    await indexPages(store, await listWikiPages(), {
      async embed(text) {
        const began = performance.now()
        const vector = await embed(text)
        const isAway = desktop.power.idleSeconds() >= AWAY_SECONDS
        if (!isAway) await delay(REST * (performance.now() - began))
        return vector
      },
    })
  } finally {
    store.close()
  }
}

function failuresPath(): string {
  return dataPath('models', 'bge-m3.failures.json')
}

/**
 * Returns the number of failures in all runs of Ombrel. After several, the files are downloaded again, since one may be
 * damaged.
 */
function failureCount(): number {
  return number(record(readJson(failuresPath())).count)
}

function saveFailureCount(count: number): void {
  try {
    if (count > 0) writeFileAtomicSync(failuresPath(), JSON.stringify({ count }))
    else rmSync(failuresPath(), { force: true })
  } catch {
    // The disk may be full, which may also be the reason for the failure.
  }
}

/** Removes the files of the large model only. */
function purgeFiles(): void {
  const files = readManifest(MODEL_BGE.repository)
  for (const file of files) {
    if (/^[0-9a-f]{40}$/.test(file)) rmSync(join(modelsFolder(), file), { force: true })
  }
  rmSync(manifestPath(MODEL_BGE.repository), { force: true })
  console.log(`[semantic] purged ${files.length} bge-m3 cache entries for a clean retry`)
}
