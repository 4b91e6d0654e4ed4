// Gives each window a style sheet of its own, with the classes that its code uses. One sheet for all windows would be three times
// as large as what a small window needs.

import { readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import type { Plugin } from 'vite'

const PAGE = join(import.meta.dirname, '..', 'renderer')
const SHEET = join(PAGE, 'ui', 'page.css')
/** What every window shows if its screen fails. */
const FAILURE = join(PAGE, 'app', 'error-boundary.tsx')

/** The screens of all windows, by their names. */
const screens = new Map(
  importsOf(join(PAGE, 'start', 'router.ts')).map((file) => [basename(file, '.tsx'), file]),
)

export const windowStyles: Plugin = {
  name: 'window-styles',
  enforce: 'pre',
  transform(code, id) {
    const name = basename(id, '.tsx')
    if (screens.get(name) === id) return `import '${SHEET}?window=${name}'\n${code}`
    const [file, window] = id.split('?window=')
    if (file !== SHEET || !window) return null
    // Tailwind looks for classes in these files only.
    const files = codeOf(screens.get(window)!, codeOf(FAILURE))
    return code + [...files].map((path) => `@source '${path}';\n`).join('')
  },
}

/** The files with the code of a screen, including what it loads later. */
function codeOf(file: string, found = new Set<string>()): Set<string> {
  if (found.has(file)) return found
  found.add(file)
  for (const other of importsOf(file)) codeOf(other, found)
  return found
}

function importsOf(file: string): string[] {
  const imports = readFileSync(file, 'utf8').matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+\.tsx?)'/g)
  return [...imports].map(([, target]) => join(dirname(file), target!))
}

/** Removes what Tailwind adds for browsers without `@property`, in which Ombrel's pages don't run. */
export const noOldBrowsers: Plugin = {
  name: 'no-old-browsers',
  transform: {
    filter: { id: /page\.css\?window=/ },
    handler: (css) => css.replace(/@layer properties\{@supports.*?\}\}\}/s, ''),
  },
}
