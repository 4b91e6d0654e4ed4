// Gives each window a style sheet of its own, with the classes that its code uses. One sheet for all windows would be three times
// as large as what a small window needs.

import { readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import type { Plugin } from 'vite'

const PAGE = join(import.meta.dirname, '..', 'renderer')
const SHEET = join(PAGE, 'ui', 'page.css')
/** What every window shows if its screen fails. */
const FAILURE = join(PAGE, 'app', 'error-boundary.tsx')

/** How code imports other files: at once, or later with `import(…)`. */
const AT_ONCE = /(?:from|import) '(\.[^']+\.tsx?)'/g
const LATER = /import\('(\.[^']+\.tsx?)'\)/g

/** The screens of all windows, by their names. */
const screens = new Map(
  importsOf(join(PAGE, 'start', 'router.ts'), LATER).map((file) => [basename(file, '.tsx'), file]),
)

/** The live window begins with the classes of its first drawing. What it loads later brings the sheet with all of its classes. */
const LIVE_WINDOW = 'live-window'
const ownFolder = dirname(screens.get(LIVE_WINDOW)!)
const laterParts = new Set(
  [...codeOf(screens.get(LIVE_WINDOW)!, [AT_ONCE])]
    .flatMap((file) => importsOf(file, LATER))
    .filter((file) => file.startsWith(ownFolder)),
)

export const windowStyles: Plugin = {
  name: 'window-styles',
  enforce: 'pre',
  transform(code, id) {
    const name = basename(id, '.tsx')
    if (laterParts.has(id)) return `import '${SHEET}?window=${LIVE_WINDOW}'\n${code}`
    if (screens.get(name) === id) {
      const part = name === LIVE_WINDOW ? '&first' : ''
      return `import '${SHEET}?window=${name}${part}'\n${code}`
    }
    const [file, query] = id.split('?window=')
    if (file !== SHEET || !query) return null
    const [window = '', isFirst] = query.split('&')
    const imports = isFirst ? [AT_ONCE] : [AT_ONCE, LATER]
    // Tailwind looks for classes in these files only.
    const files = codeOf(screens.get(window)!, imports, codeOf(FAILURE, imports))
    return code + [...files].map((path) => `@source '${path}';\n`).join('')
  },
}

/** The files with the code of a screen. */
function codeOf(file: string, imports: RegExp[], found = new Set<string>()): Set<string> {
  if (found.has(file)) return found
  found.add(file)
  for (const other of imports.flatMap((form) => importsOf(file, form))) codeOf(other, imports, found)
  return found
}

function importsOf(file: string, form: RegExp): string[] {
  return Array.from(readFileSync(file, 'utf8').matchAll(form), ([, target]) => join(dirname(file), target!))
}

/** Removes what Tailwind adds for browsers without `@property`, in which Ombrel's pages don't run. */
export const noOldBrowsers: Plugin = {
  name: 'no-old-browsers',
  transform: {
    filter: { id: /page\.css\?window=/ },
    handler: (css) => css.replace(/@layer properties\{@supports.*?\}\}\}/s, ''),
  },
}
