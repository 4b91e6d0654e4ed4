import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { desktop } from '../../platform/desktop.ts'

/** A small program of ours that works beside the core. An installed build carries it, sources may have it near. */
export function findHelperProgram(name: string): string | undefined {
  const { isPackaged, resourcesFolder, applicationFolder } = desktop.application
  // An installed build runs its own helpers only: they share what the user has allowed it.
  const chosen = isPackaged ? undefined : process.env.OMBREL_RESOURCES
  return [
    chosen || resourcesFolder,
    join(process.cwd(), 'resources'),
    join(applicationFolder, 'resources'),
    join(import.meta.dirname, '..', '..', 'resources'),
    join(import.meta.dirname, '..', 'resources'),
  ]
    .map((folder) => join(folder, name))
    .find((path) => existsSync(path))
}
