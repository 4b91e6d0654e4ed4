// What snapshots leave out: installed packages, caches, and the output of builds. Other programs make these again, and
// a single build could change thousands of such files. The history of version control is treated separately, see
// `histories.ts`.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { readFileStart } from './read-file.ts'

/** Folders that only programs write to. */
const MADE_BY_PROGRAMS = new Set([
  ...['.git', '.hg', '.svn', '.ombrel', '.Trash'],
  ...['node_modules', 'Pods', '.venv', '.tox', '.gradle', 'DerivedData'],
  ...['__pycache__', '.pytest_cache', '.mypy_cache', '.cache', '.parcel-cache', '.turbo', '.next', '.nuxt'],
])
const FILES_MADE_BY_PROGRAMS = new Set(['.DS_Store', '.git'])

/** Folders that builds write to, but in which people also keep their own files. */
const MAYBE_OUTPUT = new Set(['dist', 'build', 'out', 'target', 'coverage', 'venv', 'library'])

/** Files with which tools mark a folder as their own. */
const MARKS = ['CACHEDIR.TAG', 'pyvenv.cfg']

export function isFileLeftOut(name: string): boolean {
  return FILES_MADE_BY_PROGRAMS.has(name)
}

/**
 * Whether a folder, or a link in its place, is left out. A folder such as "build" only is if the project's `.gitignore` or a mark
 * inside says that it is output.
 */
export function isFolderLeftOut(root: string, parent: string, name: string): boolean {
  if (MADE_BY_PROGRAMS.has(name)) return true
  if (!MAYBE_OUTPUT.has(name.toLowerCase())) return false
  return (
    MARKS.some((mark) => existsSync(join(root, parent, name, mark))) ||
    isIgnored(join(root, parent), name) ||
    (parent !== '' && isIgnored(root, name))
  )
}

const MOST_BYTES = 1024 * 1024

function isIgnored(folder: string, name: string): boolean {
  const lines = readFileStart(join(folder, '.gitignore'), MOST_BYTES)?.bytes.toString().split('\n') ?? []
  return lines.some((line) => ignoredName(line) === name.toLowerCase())
}

/** Returns the name in a line such as "/build/", "build" or "[Bb]uild/". */
function ignoredName(line: string): string {
  return line
    .trim()
    .replace(/^(?:\*\*)?\//, '')
    .replace(/\/\*{0,2}$/, '')
    .replace(/\[(.)\1\]/gi, '$1')
    .toLowerCase()
}
