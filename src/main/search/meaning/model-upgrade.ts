// Changes from the small model to the large one, which understands more and needs 2 GB of memory and hours of one
// processor core for the pages that are there. So it works only while the user is away: it fetches the model, tries it
// and makes an index with it. The next start then changes to both, and search is never without an index. Another account
// of this machine makes its own index once it is used.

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
const LOOK_MS = 60_000
const WATCH_MS = 2000

/** The user is back: what is done so far stays, and nothing went wrong. */
class Interrupted extends Error {}

let isRunning = false

export async function upgradeModel(): Promise<void> {
  if (isRunning) return
  isRunning = true
  let attempt = 0
  while (await userGoesAway()) {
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

/** False when there is nothing to wait for. */
async function userGoesAway(): Promise<boolean> {
  while (isWanted() && !isUserAway()) await delay(LOOK_MS)
  return isWanted()
}

/** Nobody types during a meeting either. */
function isUserAway(): boolean {
  return desktop.power.idleSeconds() >= AWAY_SECONDS && !isUserBusy()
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
    // Whoever waits for vectors hears why.
    ended: () => {},
  })
  const watch = setInterval(() => {
    if (!isUserAway() || !isWanted()) embedder.end(new Interrupted())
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
  // Shows that the model works here, also when there are no pages.
  await embed('warmup')
  const store = openVectorStore(MODEL_BGE)
  try {
    await indexPages(store, await listWikiPages(), { embed })
  } finally {
    store.close()
  }
}

function failuresPath(): string {
  return dataPath('models', 'bge-m3.failures.json')
}

/** Counted over all runs: a broken file among those that are here would fail for ever. */
function failureCount(): number {
  return number(record(readJson(failuresPath())).count)
}

function saveFailureCount(count: number): void {
  try {
    if (count > 0) writeFileAtomicSync(failuresPath(), JSON.stringify({ count }))
    else rmSync(failuresPath(), { force: true })
  } catch {
    // A full disk may be why it failed at all.
  }
}

/** The files of the small model stay. */
function purgeFiles(): void {
  const files = readManifest(MODEL_BGE.repository)
  for (const file of files) {
    if (/^[0-9a-f]{40}$/.test(file)) rmSync(join(modelsFolder(), file), { force: true })
  }
  rmSync(manifestPath(MODEL_BGE.repository), { force: true })
  console.log(`[semantic] purged ${files.length} bge-m3 cache entries for a clean retry`)
}
