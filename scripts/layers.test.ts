// Holds the order of the rooms, which are the folders of the core and of the page. The lists go from top to bottom, and a room
// may only import from rooms below it. Inside a room, nothing may import in a circle, so its parts have an order, too.

import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { expect, test } from 'vitest'

/** If a lower room has to tell a higher one that something has happened, it uses a hook, which `app/` connects. */
const CORE = [
  'app',
  'heartbeat',
  'turns',
  'assistant',
  'capture',
  'phone',
  'recording',
  'dictation',
  'sharing',
  'summaries',
  'memory',
  'followups',
  'calendar',
  'google',
  'connections',
  'agents',
  'ai-apps',
  'workspaces',
  'tasks',
  'meetings',
  'documents',
  'search',
  'knowledge',
  'chat',
  'windows',
  'account',
  'gateway',
  'service',
  'foundation',
]

const PAGE = [
  'start',
  'frame',
  'settings',
  'home',
  'chat',
  'todos',
  'windows',
  'live',
  'meetings',
  'knowledge',
  'team',
  'permissions',
  'sign-in',
  'schedules',
  'workspaces',
  'agents',
  'dictation',
  'tools',
  'google',
  'sharing',
  'transcript',
  'markdown',
  'avatar',
  'app',
  'ui',
]

/** Imports from a higher room that are allowed, each with the reason. The keys have the form "<file> imports <file>". */
const EXCEPTIONS: Record<string, string> = {}

const root = resolve(import.meta.dirname, '..')

function sources(folder: string): string[] {
  return readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && /\.tsx?$/.test(entry.name) && !entry.name.includes('.test.'))
    .map((entry) => relative(root, join(entry.parentPath, entry.name)))
}

function imports(file: string): string[] {
  const found = readFileSync(join(root, file), 'utf8').matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)
  return [...found].map(([, target]) => relative(root, resolve(root, dirname(file), target!)))
}

/** The position of a room in its list, from 0 for the top. */
function floor(rooms: string[], room: string): number {
  expect(rooms).toContain(room)
  return rooms.indexOf(room)
}

const isDownward = (rooms: string[], folder: string) => (file: string, target: string) => {
  const [from, to] = [file, target].map((path) => floor(rooms, relative(folder, path).split('/')[0]!))
  return to! >= from!
}

function breaches(folder: string, isAllowed: (file: string, target: string) => boolean): string[] {
  return sources(folder)
    .flatMap((file) => imports(file).map((target) => ({ file, target })))
    .filter(({ file, target }) => !isAllowed(file, target))
    .map(({ file, target }) => `${file} imports ${target}`)
    .filter((breach) => !(breach in EXCEPTIONS))
}

test('rooms of the core import from rooms below them', () => {
  const isBelow = isDownward(CORE, 'src/main')
  const isAllowed = (file: string, target: string) =>
    target.startsWith('src/main/')
      ? isBelow(file, target)
      : target.startsWith('src/shared/') || target === 'src/platform/desktop.ts'
  expect(breaches('src/main', isAllowed)).toEqual([])
})

test('rooms of the page import from rooms below them', () => {
  const isBelow = isDownward(PAGE, 'renderer')
  const isAllowed = (file: string, target: string) =>
    target.startsWith('renderer/')
      ? target === 'renderer/ombrel.ts' || file.startsWith('renderer/testing/') || isBelow(file, target)
      : target.startsWith('bridge/') || target.startsWith('src/shared/')
  expect(breaches('renderer', isAllowed)).toEqual([])
})

/** The files and folders of `folder` that need each other in a circle, a line for each import between two of them. */
function circles(folder: string): string[] {
  const links = importsWithin(folder)
  const leadsTo = new Map([...links.keys()].map((thing) => [thing, allBehind(links, thing)]))
  return [...links].flatMap(([thing, next]) =>
    [...next]
      .filter((target) => leadsTo.get(target)?.has(thing))
      .map((target) => `${folder}: ${thing} imports ${target}`),
  )
}

/** What each file or folder of `folder` imports from the others there. */
function importsWithin(folder: string): Map<string, Set<string>> {
  const links = new Map<string, Set<string>>()
  const thingOf = (file: string) => relative(folder, file).split('/')[0]!
  for (const file of sources(folder)) {
    const thing = thingOf(file)
    const others = imports(file)
      .filter((target) => target.startsWith(`${folder}/`))
      .map(thingOf)
      .filter((other) => other !== thing)
    links.set(thing, new Set([...(links.get(thing) ?? []), ...others]))
  }
  return links
}

function allBehind(links: Map<string, Set<string>>, thing: string, found = new Set<string>()): Set<string> {
  for (const next of links.get(thing) ?? []) {
    if (!found.has(next)) allBehind(links, next, found.add(next))
  }
  return found
}

test('in each folder, files and folders import each other in one direction', () => {
  const folders = ['src/main', 'src/platform', 'src/shared', 'renderer'].flatMap((top) =>
    readdirSync(join(root, top), { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map((entry) => relative(root, join(entry.parentPath, entry.name))),
  )
  expect(folders.flatMap(circles)).toEqual([])
})

test('shared rules, the bridge and desktops know nothing of the core', () => {
  const startsWith =
    (...folders: string[]) =>
    (_: string, target: string) =>
      folders.some((folder) => target.startsWith(folder))
  expect(breaches('src/shared', startsWith('src/shared/'))).toEqual([])
  expect(breaches('src/platform', startsWith('src/platform/', 'src/shared/', 'bridge/'))).toEqual([])
  expect(breaches('bridge', startsWith('bridge/', 'src/shared/'))).toEqual([])
})

test('nothing that ships knows of the stand-ins', () => {
  const mentions = ['src', 'bridge', 'renderer']
    .flatMap(sources)
    .filter((file) => !file.startsWith('src/testing/'))
    .filter((file) => /stand-ins?\//.test(readFileSync(join(root, file), 'utf8')))
  expect(mentions).toEqual([])
})

test('every hook is emitted somewhere and has a listener', () => {
  const files = sources('src/main').map((file) => readFileSync(join(root, file), 'utf8'))
  const isUsed = (use: string) => files.some((text) => text.includes(use))
  const idle = files.flatMap((text) => {
    const hooks = [...text.matchAll(/export const (\w+) =\s+createHook\b/g)].map(([, name]) => name)
    return hooks.filter((name) => !isUsed(`${name}.emit(`) || !isUsed(`${name}.on(`))
  })
  expect(idle).toEqual([])
})
