import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { findApp } from './known-apps.ts'

/** Opens an application. Returns "cli" for one that has no window to open, and "none" if it can't be opened. */
export async function openApp(id: string): Promise<'opened' | 'cli' | 'none'> {
  const app = findApp(id)
  if (!app) return 'none'
  if (!app.macName) return 'cli'
  if (process.platform !== 'darwin') return 'none'
  return promisify(execFile)('open', ['-a', app.macName]).then(
    () => 'opened',
    () => 'none',
  )
}
