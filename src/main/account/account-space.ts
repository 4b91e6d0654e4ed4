// Several accounts can use one machine in turn. Each has a space of its own in `users/<space>`, and the fixed names at
// the top of the data folder are links into the active one, so that no other module has to know about spaces.

import {
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmdirSync,
  rmSync,
  symlinkSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import type { Identity } from '../../shared/contract/system.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { noteRunningWork } from '../foundation/running-work.ts'

/** The space of whoever is not signed in. */
export const LOCAL_SPACE = 'local'

const DIR_ENTRIES = ['wiki', 'data', 'bot', 'memory', 'eval', 'index', 'chat-attachments']
const FILE_ENTRIES = ['HEARTBEAT.md']
const ENTRIES = [...DIR_ENTRIES, ...FILE_ENTRIES]

export function spaceFor(identity: Identity): string {
  const userId = identity.signedIn ? (identity.userId ?? '').trim() : ''
  const space = userId.replace(/[^A-Za-z0-9_.@-]/g, '_').slice(0, 120)
  return isSpaceName(space) ? space : LOCAL_SPACE
}

export function activeSpace(): string {
  try {
    const space = readFileSync(dataPath('users', '.active'), 'utf8').trim()
    return isSpaceName(space) ? space : LOCAL_SPACE
  } catch {
    return LOCAL_SPACE
  }
}

function isSpaceName(name: string): boolean {
  return name !== '' && !name.includes('/') && !name.startsWith('.')
}

export function spaceDir(space: string): string {
  return dataPath('users', space)
}

/** Lays the links before anything reads the data folder; older folders at its top move into the active space. */
export function ensureUserSpaces(): void {
  try {
    activate(activeSpace())
  } catch (error) {
    console.error('[userSpace] setup failed — running on the shared layout:', error)
  }
}

/** Makes a space the active one; false when it already was. The application must start again afterwards. */
export function switchSpace(space: string): boolean {
  const current = activeSpace()
  if (space === current && ENTRIES.every((entry) => linkAt(dataPath(entry)) === linkInto(space, entry))) {
    return false
  }
  if (space !== current) rehomeStrays(current)
  activate(space)
  console.log(`[userSpace] active space → ${space}`)
  return true
}

/** Makes the work that was done while signed out the account's own, if the account is new on this machine. */
export function adoptLocalSpace(space: string): boolean {
  if (space === LOCAL_SPACE || activeSpace() !== LOCAL_SPACE || existsSync(spaceDir(space))) return false
  rehomeStrays(LOCAL_SPACE)
  renameSync(spaceDir(LOCAL_SPACE), spaceDir(space))
  activate(space)
  console.log(`[userSpace] local space adopted by ${space}`)
  return true
}

/** Lets the space follow the signed-in account. */
export function reconcileUserSpace(
  identity: Identity,
  { allowSwitch = true } = {},
): 'unchanged' | 'adopted' | 'relaunching' {
  const space = spaceFor(identity)
  if (!identity.signedIn || space === activeSpace()) return 'unchanged'
  try {
    if (adoptLocalSpace(space)) return 'adopted'
    if (!allowSwitch) {
      console.log(`[userSpace] space ${space} needed but a meeting is in progress — deferred`)
      return 'unchanged'
    }
    if (!switchSpace(space)) return 'unchanged'
    relaunchApp()
    return 'relaunching'
  } catch (error) {
    console.error('[userSpace] reconcile failed:', error)
    return 'unchanged'
  }
}

/** So long a page may still tell the user why. */
const RELAUNCH_MS = 700

/** Open files, caches and timers belong to the old space after a switch: only a new start is sure to drop them. */
export function relaunchApp(): void {
  noteRunningWork({ isRelaunching: true })
  setTimeout(() => {
    desktop.application.relaunch()
    desktop.application.exit(0)
  }, RELAUNCH_MS)
}

function activate(space: string): void {
  mkdirSync(spaceDir(space), { recursive: true })
  for (const entry of ENTRIES) link(entry, space)
  // Half a name, left by a full disk, would open another account's data at the next start.
  writeFileAtomicSync(dataPath('users', '.active'), `${space}\n`)
}

/** Moves what something wrote over a link into the space that was active then. */
function rehomeStrays(space: string): void {
  for (const entry of ENTRIES) {
    const top = dataPath(entry)
    if (isThere(top) && !isOurs(linkAt(top), entry)) link(entry, space)
  }
}

function link(entry: string, space: string): void {
  const top = dataPath(entry)
  const target = join(spaceDir(space), entry)
  if (isThere(top) && !isOurs(linkAt(top), entry)) {
    if (existsSync(top)) moveIntoSpace(top, target, entry, space)
    else rmSync(top)
  }
  if (DIR_ENTRIES.includes(entry) && !isThere(target)) mkdirSync(target, { recursive: true })
  if (linkAt(top) === linkInto(space, entry)) return
  // Renamed over the old link, so that the name is never missing: the local service may write through it now.
  const fresh = `${top}.link-${process.pid}`
  rmSync(fresh, { force: true })
  symlinkSync(linkInto(space, entry), fresh)
  renameSync(fresh, top)
}

function moveIntoSpace(top: string, target: string, entry: string, space: string): void {
  if (isThere(target)) makeWay(target, entry)
  mkdirSync(spaceDir(space), { recursive: true })
  const elsewhere = linkAt(top)
  if (elsewhere === null) {
    renameSync(top, target)
  } else {
    // The user keeps this data elsewhere. A relative link would lose it from its new place.
    symlinkSync(resolve(dataPath(), elsewhere), target)
    rmSync(top)
  }
  console.log(`[userSpace] moved ~/.ombrel/${entry} → ${linkInto(space, entry)}`)
}

function makeWay(target: string, entry: string): void {
  if (FILE_ENTRIES.includes(entry)) {
    rmSync(target)
  } else if (lstatSync(target).isDirectory() && readdirSync(target).length === 0) {
    rmdirSync(target)
  } else {
    const kept = `${target}.before-${Date.now()}`
    renameSync(target, kept)
    console.log(`[userSpace] ${entry}: space already had one — kept as ${kept}`)
  }
}

function linkInto(space: string, entry: string): string {
  return `users/${space}/${entry}`
}

/** Where a link points to; null when there is none at this path. */
function linkAt(path: string): string | null {
  return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ? readlinkSync(path) : null
}

/** Earlier versions wrote absolute links. */
function isOurs(link: string | null, entry: string): boolean {
  const [, ofSpace] = /^(?:\/(?:.*\/)?\.ombrel\/)?users\/[^/]+\/([^/]+)$/.exec(link ?? '') ?? []
  return ofSpace === entry
}

/** Unlike existsSync, this sees a link whose destination is missing. */
function isThere(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined
}
