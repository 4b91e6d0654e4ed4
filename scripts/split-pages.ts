// Decides into which files the bundler puts the code of the pages, and which of these files a window loads at once. By
// default, the code of the main window would be in forty files, which the browser finds only one after the other.

import { basename, dirname, join } from 'node:path'
import type { HtmlTagDescriptor, Plugin, Rolldown } from 'vite'

const PAGE = join(import.meta.dirname, '..', 'renderer')
const START = join(PAGE, 'start')
const LIVE_WINDOW = join(PAGE, 'live', 'live-window.tsx')
const MAIN_WINDOW = join(PAGE, 'frame', 'main-window.tsx')
const POPOVER = join(PAGE, 'windows', 'popover.tsx')
const DRAWING = join(START, 'draw-window.tsx')

const ICONS = '/lucide-react.mjs'

/** Small windows are never this wide, so they don't load the code of the main window. */
const ONLY_MAIN_WINDOW = '(min-width: 800px)'

/** The files that the main window needs at once, in addition to the one for all windows. */
const MAIN_WINDOW_FILES = [
  'later-everywhere',
  'small-windows',
  'popover-elsewhere',
  'notices',
  'large-windows',
  'later-elsewhere',
  'main-window',
]

type Windows = Map<string, Set<string>>

/** For each module, the screens of the windows that need it: at once, or at any time, such as in a dialog that opens later. */
let needed: { atOnce: Windows; ever: Windows } | undefined

/**
 * The file that a module is put into, or null if the bundler decides. By the windows that need the module at once:
 * - "windows": the live window and small ones, or all. Every window loads this file.
 * - "small-windows": the popover and other small windows. "notices": other small windows, but not the popover.
 * - "large-windows": only the main window and the live window.
 * - "popover-elsewhere" and others like it: a single small window, and also the main window, or others later.
 * - "main-window" and "live-meeting": only this window. The main window's modules that others need later are in "later-elsewhere",
 *   and in "later-everywhere" if all do.
 */
export function fileOf(module: string, graph: Rolldown.ChunkingContext): string | null {
  needed ??= {
    atOnce: findWindows(graph, (id) => importsOf(id, graph)),
    ever: findWindows(graph, (id) => [
      ...importsOf(id, graph),
      ...graph.getModuleInfo(id)!.dynamicallyImportedIds,
    ]),
  }
  const windows = needed.atOnce.get(module)
  if (!windows) return null
  const inAll = needed.ever.get(DRAWING)!.size
  const later = needed.ever.get(module)!.size
  if (windows.size === 1) {
    const [window = ''] = windows
    if (window === MAIN_WINDOW) {
      if (later === inAll) return 'later-everywhere'
      return later > 1 ? 'later-elsewhere' : 'main-window'
    }
    if (later > 1) return `${basename(window, '.tsx')}-elsewhere`
    return window === LIVE_WINDOW && module !== LIVE_WINDOW ? 'live-meeting' : null
  }
  const small = [...windows].filter((window) => window !== MAIN_WINDOW && window !== LIVE_WINDOW)
  if (small.length === 0) return 'large-windows'
  if (windows.has(LIVE_WINDOW)) return 'windows'
  if (!small.includes(POPOVER)) return 'notices'
  return small.length === 1 ? 'popover-elsewhere' : 'small-windows'
}

function findWindows(graph: Rolldown.ChunkingContext, needs: (module: string) => string[]): Windows {
  const found: Windows = new Map()
  const visit = (module: string, window: string) => {
    const windows = found.get(module) ?? new Set()
    if (windows.has(window)) return
    found.set(module, windows.add(window))
    for (const other of needs(module)) visit(other, window)
  }
  for (const screen of graph.getModuleInfo(join(START, 'router.ts'))!.dynamicallyImportedIds) {
    visit(screen, screen)
    visit(DRAWING, screen)
  }
  return found
}

function importsOf(module: string, graph: Rolldown.ChunkingContext): string[] {
  const { code, importedIds } = graph.getModuleInfo(module)!
  return importedIds.flatMap((id) => (id.endsWith(ICONS) ? iconsNamedIn(code!, id, graph) : id))
}

/** The files of the icons that a module imports. It imports them from an index, which would lead to all icons. */
function iconsNamedIn(code: string, index: string, graph: Rolldown.ChunkingContext): string[] {
  const [, names = ''] = /import \{([^}]*)\} from ["']lucide-react["']/.exec(code) ?? []
  const files = graph.getModuleInfo(index)!.code!
  return (names.match(/\w+( as \w+)?/g) ?? []).flatMap((name) => {
    const [, file] = new RegExp(`default as ${name.split(' ')[0]}\\b.* from ["'](.*)["']`).exec(files) ?? []
    return file ? join(dirname(index), file) : []
  })
}

/** Adds the files of the main window to the HTML page, so that the browser loads them while it still runs the first script. */
export const mainWindowAhead: Plugin = {
  name: 'main-window-ahead',
  transformIndexHtml: {
    order: 'post',
    handler: (_, { bundle = {} }) =>
      Object.values(bundle)
        .filter((file) => file.type === 'chunk' && MAIN_WINDOW_FILES.includes(file.name))
        .flatMap(({ fileName, viteMetadata }) => [
          ahead({ rel: 'modulepreload', href: `./${fileName}` }),
          ...[...viteMetadata!.importedCss].map((sheet) =>
            ahead({ rel: 'preload', as: 'style', href: `./${sheet}` }),
          ),
        ]),
  },
}

function ahead(attrs: HtmlTagDescriptor['attrs']): HtmlTagDescriptor {
  return { tag: 'link', attrs: { ...attrs, crossorigin: true, media: ONLY_MAIN_WINDOW }, injectTo: 'head' }
}
