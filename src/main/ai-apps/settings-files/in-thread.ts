// Reads and changes the settings of other applications without blocking the core.

import { existsSync } from 'node:fs'
import { SHARE_ENV } from 'node:worker_threads'
import { rereadChanged } from '../../foundation/reread-changed.ts'
import { startThread } from '../../foundation/start-thread.ts'
import { type CalledThread, callThread } from '../../foundation/thread-calls.ts'
import type { Flavor, OwnEntry } from './own-entry.ts'
import type { SettingsCalls } from './settings-thread.ts'

/** Large settings leave much memory behind, so the thread ends soon after its last call. */
const IDLE_MS = 3000

let thread: CalledThread<SettingsCalls> | undefined
let running = 0
let idle: NodeJS.Timeout | undefined

/** All calls share one thread, which does one after the other. */
export async function inThread<Name extends keyof SettingsCalls>(
  name: Name,
  ...given: Parameters<SettingsCalls[Name]>
): Promise<ReturnType<SettingsCalls[Name]>> {
  clearTimeout(idle)
  if (!thread || thread.hasEnded()) {
    thread = callThread<SettingsCalls>(
      startThread('ai-apps/settings-files', 'settings-thread', { env: SHARE_ENV }),
    )
  }
  running++
  try {
    return (await thread.call(name, ...given)) as ReturnType<SettingsCalls[Name]>
  } finally {
    if (--running === 0) idle = setTimeout(() => thread?.close(), IDLE_MS).unref()
  }
}

const readers = new Map<string, (path: string) => Promise<OwnEntry> | null>()

/** Returns Ombrel's entry in a settings file, which is read again only when it has changed. */
export async function ownEntryIn(path: string, flavor: Flavor): Promise<OwnEntry> {
  // This is also false for links that lead in a circle.
  if (!existsSync(path)) return { isPresent: false }
  const read = readers.get(path) ?? rereadChanged((file) => inThread('readOwnEntry', file, flavor))
  readers.set(path, read)
  const entry = read(path)
  entry?.catch(() => readers.delete(path))
  return (await entry) ?? { isPresent: false }
}
