import { realpathSync } from 'node:fs'

/**
 * Returns all paths by which an agent may know a file or a folder. Agents resolve links, and on a Mac they may also get a name as the disk
 * has it: in another letter case, or with "é" as two characters. A rule for one of these paths says nothing about the others.
 */
export function pathForms(path: string): string[] {
  const real = realPath(path)
  if (real === null) return [path]
  const forms = [path, real].flatMap((form) => [form, form.normalize('NFC'), form.normalize('NFD')])
  // On most other disks, two such names are two files.
  return [...new Set(forms)].filter((form) => realPath(form) === real)
}

/** Returns null for a path where nothing lies. */
function realPath(path: string): string | null {
  try {
    return realpathSync.native(path)
  } catch {
    return null
  }
}
