// Watches the Downloads folder for the client that the user creates on Google's pages, so that they needn't look for the file.

import { type FSWatcher, readdirSync, statSync, watch } from 'node:fs'
import { join } from 'node:path'
import { desktop } from '../../../platform/desktop.ts'
import type { ClientImport } from '../../../shared/contract/google.ts'
import { errMsg } from '../../../shared/text.ts'
import { readText } from '../../foundation/read-text.ts'
import { importClientSecret } from '../client-choice.ts'
import { clientFolder, clientIn, readClient } from '../client-file.ts'

/** What became of a client that was found. */
export type DownloadImportEvent = ClientImport & { file: string }

const CLIENT_JSON_RE = /^client_secret.*\.json$/i
const WATCH_MAX_MS = 15 * 60_000
const RECENT_MS = 10 * 60_000
/** A browser may write the file in several steps. */
const SETTLE_MS = 700

interface Watch {
  found: (event: DownloadImportEvent) => void
  watcher?: FSWatcher
  timers: Map<string, NodeJS.Timeout>
}

let current: Watch | null = null

/**
 * Imports the client as soon as it is downloaded, or at once if that was a moment ago. Then, or after a quarter of an hour, the
 * watch ends.
 */
export function startDownloadsWatch(found: Watch['found']): { watching: boolean; dir: string } {
  stopDownloadsWatch()
  const own: Watch = { found, timers: new Map() }
  current = own
  const dir = desktop.application.downloadsFolder()
  const importLater = (file: string, ms: number) => {
    clearTimeout(own.timers.get(file))
    own.timers.set(file, setTimeout(importFound, ms, own, file).unref())
  }
  const recent = recentClientSecretDownload()
  if (recent) importLater(recent, 0)
  try {
    own.watcher = watch(dir, (_, name) => {
      if (name && CLIENT_JSON_RE.test(name)) importLater(join(dir, name), SETTLE_MS)
    })
    own.watcher.on('error', stopDownloadsWatch)
  } catch (error) {
    console.warn(`[gws] downloads watch failed: ${errMsg(error)}`)
    return { watching: false, dir }
  }
  own.timers.set('', setTimeout(stopDownloadsWatch, WATCH_MAX_MS).unref())
  return { watching: true, dir }
}

export function stopDownloadsWatch(): void {
  current?.watcher?.close()
  for (const timer of current?.timers.values() ?? []) clearTimeout(timer)
  current = null
}

export function isWatchingDownloads(): boolean {
  return current?.watcher !== undefined
}

/** Imports the client that the user has chosen. One that is downloaded later doesn't replace it. */
export function importChosenClient(json: string): ClientImport {
  const outcome = importClientSecret(json)
  if (outcome.ok) stopDownloadsWatch()
  return outcome
}

/**
 * Returns the newest client that was downloaded a short while ago; null when there is none. The one that is imported already may be why
 * the user needs another.
 */
function recentClientSecretDownload(): string | null {
  const dir = desktop.application.downloadsFolder()
  try {
    const files = readdirSync(dir)
      .filter((name) => CLIENT_JSON_RE.test(name))
      .map((name) => ({ path: join(dir, name), at: statSync(join(dir, name)).mtimeMs }))
      .filter(({ at }) => Date.now() - at < RECENT_MS)
    const newest = files.sort((a, b) => b.at - a.at)[0]?.path
    const imported = readClient(clientFolder())?.client_id
    return newest && (!imported || clientIn(newest)?.client_id !== imported) ? newest : null
  } catch {
    return null
  }
}

function importFound(own: Watch, file: string): void {
  if (current !== own) return
  const json = readText(file)
  if (!json.trim()) return
  const outcome = importChosenClient(json)
  own.found({ ...outcome, file })
}
