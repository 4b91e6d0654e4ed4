import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { desktop } from '../../platform/desktop.ts'

/** A small program of ours that works beside the core. An installed build carries it, sources may have it near. */
export function findHelperProgram(name: string): string | undefined {
  const { resourcesFolder, applicationFolder } = desktop.application
  return [
    resourcesFolder,
    join(process.cwd(), 'resources'),
    join(applicationFolder, 'resources'),
    join(import.meta.dirname, '..', '..', 'resources'),
    join(import.meta.dirname, '..', 'resources'),
  ]
    .map((folder) => join(folder, name))
    .find((path) => existsSync(path))
}
