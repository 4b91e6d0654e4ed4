import { setProjectState } from '../../memory/change-memories.ts'
import { loadMemories } from '../../memory/memories.ts'

const QUIET_MS = 14 * 24 * 60 * 60_000

/** Marks projects as paused that nothing was heard of for two weeks. */
export async function pauseQuietProjects(): Promise<void> {
  const before = Date.now() - QUIET_MS
  for (const { name, type, state = 'active', status, updatedAt } of await loadMemories()) {
    const isQuiet = type === 'project' && state === 'active' && !status && updatedAt < before
    if (isQuiet) await setProjectState(name, 'paused')
  }
}
