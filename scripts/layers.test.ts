// The rooms of the core, top to bottom. A room imports only from rooms below it; what lies below tells what lies above
// through hooks, which `app/` connects.

import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { expect, test } from 'vitest'

const ROOMS = [
  'app',
  'heartbeat',
  'turns',
  'assistant',
  'capture',
  'phone',
  'recording',
  'dictation',
  'sharing',
  'minutes',
  'memory',
  'followups',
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

/** Imports that may point up, each with its reason. */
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

/** How far down a file of the core stands; 0 is the top room. */
function floor(file: string): number {
  const room = file.split('/')[2]!
  expect(ROOMS).toContain(room)
  return ROOMS.indexOf(room)
}

function breaches(folder: string, isAllowed: (file: string, target: string) => boolean): string[] {
  return sources(folder)
    .flatMap((file) => imports(file).map((target) => ({ file, target })))
    .filter(({ file, target }) => !isAllowed(file, target))
    .map(({ file, target }) => `${file} imports ${target}`)
    .filter((breach) => !(breach in EXCEPTIONS))
}

test('rooms of the core import from rooms below them', () => {
  const isDownward = (file: string, target: string) =>
    target.startsWith('src/main/')
      ? floor(target) >= floor(file)
      : target.startsWith('src/shared/') || target === 'src/platform/desktop.ts'
  expect(breaches('src/main', isDownward)).toEqual([])
})

test('shared rules, pages and desktops know nothing of the core', () => {
  const startsWith =
    (...folders: string[]) =>
    (_: string, target: string) =>
      folders.some((folder) => target.startsWith(folder))
  expect(breaches('src/shared', startsWith('src/shared/'))).toEqual([])
  expect(breaches('src/platform', startsWith('src/platform/', 'src/shared/', 'bridge/'))).toEqual([])
  expect(breaches('bridge', startsWith('bridge/', 'src/shared/'))).toEqual([])
  expect(breaches('renderer', startsWith('renderer/', 'bridge/', 'src/shared/'))).toEqual([])
})

test('nothing that ships knows of the stand-ins', () => {
  const mentions = ['src', 'bridge', 'renderer']
    .flatMap(sources)
    .filter((file) => !file.startsWith('src/testing/'))
    .filter((file) => /stand-ins?\//.test(readFileSync(join(root, file), 'utf8')))
  expect(mentions).toEqual([])
})

test('every hook is told by somebody and heard by somebody', () => {
  const files = sources('src/main').map((file) => readFileSync(join(root, file), 'utf8'))
  const isUsed = (use: string) => files.some((text) => text.includes(use))
  const idle = files.flatMap((text) => {
    const hooks = text.matchAll(/(?<mark>\/\/ Awaited: .*\n)?export const (?<name>\w+) =\s+createHook\b/g)
    return [...hooks].flatMap(({ groups }) => {
      const { name, mark } = groups!
      return isUsed(`${name}.emit(`) && (mark || isUsed(`${name}.on(`)) ? [] : [name]
    })
  })
  expect(idle).toEqual([])
})
