import { existsSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'

/** The folders that the sandbox of Codex closes to commands. */
const CLOSED = ['.git', '.agents', '.codex', '.aws']

/**
 * On Linux, the sandbox of Codex makes an empty folder for each closed one that doesn't exist, and leaves them there when it is
 * stopped. Returns a function that removes them after the run.
 */
export function expectPlaceholders(workspace: string): () => void {
  const missing = CLOSED.map((name) => join(workspace, name)).filter((path) => !existsSync(path))
  return () => {
    for (const path of missing) {
      try {
        rmdirSync(path)
      } catch {
        // There is none, or it isn't empty.
      }
    }
  }
}
