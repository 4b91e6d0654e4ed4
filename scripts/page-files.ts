// Into which files the bundler puts the pages' code, and which of them a window asks for at once. Left to itself, it
// cuts what the main window needs into forty files that are found one after the other.

import { dirname, join } from 'node:path'
import type { Plugin, Rolldown } from 'vite'

const PAGE = join(import.meta.dirname, '..', 'renderer')
const START = join(PAGE, 'start')
const LIVE_WINDOW = join(PAGE, 'live', 'live-window.tsx')
const MAIN_WINDOW = join(PAGE, 'frame', 'main-window.tsx')
const DRAWING = join(START, 'draw-window.tsx')

const ICONS = '/lucide-react.mjs'

/** No small window is as wide, so none of them loads the main window's code. */
const ONLY_MAIN_WINDOW = '(min-width: 800px)'

/** The files that the main window is drawn with, besides the one of all windows. */
const MAIN_WINDOW_FILES = ['large-windows', 'later-elsewhere', 'main-window']

type Windows = Map<string, Set<string>>

/** The windows that need a module, each by its screen: to be drawn, and with all that may open in them. */
let needed: { atOnce: Windows; ever: Windows } | undefined

/**
 * One file for what small windows share, which all windows load; one for what only the main window and the live window
 * share; one for what the main window needs at once and others later; one for the rest of the main window. Everything
 * else comes as it is needed.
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
  if (!windows.has(MAIN_WINDOW)) return windows.size === 1 ? null : 'windows'
  if (windows.size === 1) return needed.ever.get(module)!.size === 1 ? 'main-window' : 'later-elsewhere'
  return windows.size === 2 && windows.has(LIVE_WINDOW) ? 'large-windows' : 'windows'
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

/** The index of the icons leads to all of them, of which a module needs those that it names. */
function iconsNamedIn(code: string, index: string, graph: Rolldown.ChunkingContext): string[] {
  const [, names = ''] = /import \{([^}]*)\} from ["']lucide-react["']/.exec(code) ?? []
  const files = graph.getModuleInfo(index)!.code!
  return (names.match(/\w+( as \w+)?/g) ?? []).flatMap((name) => {
    const [, file] = new RegExp(`default as ${name.split(' ')[0]}\\b.* from ["'](.*)["']`).exec(files) ?? []
    return file ? join(dirname(index), file) : []
  })
}

/** The page itself names the main window's files, which then arrive while its first script is still read. */
export const mainWindowAhead: Plugin = {
  name: 'main-window-ahead',
  transformIndexHtml: {
    order: 'post',
    handler: (_, { bundle = {} }) =>
      Object.values(bundle)
        .filter((file) => file.type === 'chunk' && MAIN_WINDOW_FILES.includes(file.name))
        .map(({ fileName }) => ({
          tag: 'link',
          attrs: { rel: 'modulepreload', crossorigin: true, href: `./${fileName}`, media: ONLY_MAIN_WINDOW },
          injectTo: 'head',
        })),
  },
}
