// Several accounts can use one machine in turn. The data of each lies in its space, the folder `users/<space>`. The
// fixed names at the top of the data folder, such as `wiki`, are links into the active space, so that no other module
// has to know about spaces. To change to the space of another account, its name is stored in `users/.next`, and the
// next start opens it. Whatever still runs until then writes into the space that it belongs to.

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
import { setRunningWork } from '../foundation/running-work.ts'
import { allOrNothing, type Step } from './all-or-nothing.ts'

/** The space that is open while nobody is signed in. */
export const LOCAL_SPACE = 'local'

const DIR_ENTRIES = ['wiki', 'data', 'bot', 'memory', 'eval', 'index', 'chat-attachments']
const FILE_ENTRIES = ['HEARTBEAT.md']
const ENTRIES = [...DIR_ENTRIES, ...FILE_ENTRIES]

const activePath = () => dataPath('users', '.active')
const chosenPath = () => dataPath('users', '.next')

export function spaceFor(identity: Identity): string {
  const userId = identity.signedIn ? (identity.userId ?? '').trim() : ''
  const space = userId.replace(/[^A-Za-z0-9_.@-]/g, '_').slice(0, 120)
  return isSpaceName(space) ? space : LOCAL_SPACE
}

export function activeSpace(): string {
  return spaceNamedIn(activePath()) ?? LOCAL_SPACE
}

function spaceNamedIn(path: string): string | null {
  try {
    const space = readFileSync(path, 'utf8').trim()
    return isSpaceName(space) ? space : null
  } catch {
    return null
  }
}

function isSpaceName(name: string): boolean {
  return name !== '' && !name.includes('/') && !name.startsWith('.')
}

export function spaceDir(space: string): string {
  return dataPath('users', space)
}

/** Why the space that was chosen for this start could not be opened. The former one is then still active. */
let refusal: unknown = null

export function whyNotOpened(): unknown {
  return refusal
}

/**
 * Opens the space that was chosen for this start. Without one, or if that fails, the former space stays open. Must run
 * before anything reads the data folder.
 */
export function openUserSpace(): void {
  refusal = null
  try {
    openChosenSpace()
  } catch (error) {
    refusal = error
    console.error('[userSpace] the chosen space could not be opened:', error)
  }
  linkActiveSpace()
}

/**
 * Makes the fixed names at the top of the data folder links into the active space. Files and folders that lie there
 * instead of a link are moved into the space.
 */
export function linkActiveSpace(): void {
  try {
    const space = activeSpace()
    rearrange((step) => {
      moveMisplaced(space, step)
      layLinks(space, step)
    })
    if (!existsSync(activePath())) writeFileAtomicSync(activePath(), `${space}\n`)
  } catch (error) {
    console.error('[userSpace] setup failed — running on the shared layout:', error)
  }
}

/** Makes the next start open this space. Throws an error that the user may read when that can't be stored. */
export function chooseSpace(space: string): void {
  writeFileAtomicSync(chosenPath(), `${space}\n`)
}

/** Returns the space that was chosen for the next start; null when none was. */
export function chosenSpace(): string | null {
  return spaceNamedIn(chosenPath())
}

/**
 * Makes the next start open the active space again. If the stored choice can't be removed, the next start opens the
 * wrong space, which is corrected once it is known who is signed in.
 */
export function forgetChoice(): void {
  removeQuietly(chosenPath())
}

/**
 * Gives an account that is new on this machine the work that was done while nobody was signed in. Returns false for an
 * account that has a space already.
 */
export function adoptLocalSpace(space: string): boolean {
  if (!takesOverLocalSpace(space)) return false
  chooseSpace(space)
  openChosenSpace()
  return true
}

export function takesOverLocalSpace(space: string): boolean {
  return space !== LOCAL_SPACE && activeSpace() === LOCAL_SPACE && !existsSync(spaceDir(space))
}

/**
 * Makes the chosen space the active one, completely or not at all. If the application ends in the middle, the next
 * start finishes the change.
 */
function openChosenSpace(): void {
  const space = chosenSpace()
  const current = activeSpace()
  if (space === null || space === current) {
    forgetChoice()
    return
  }
  const adopts = takesOverLocalSpace(space)
  rearrange((step) => {
    moveMisplaced(current, step)
    if (adopts && existsSync(spaceDir(current))) move(spaceDir(current), spaceDir(space), step)
    layLinks(space, step)
    renameSync(chosenPath(), activePath())
  })
  console.log(`[userSpace] ${adopts ? `local space adopted by ${space}` : `active space → ${space}`}`)
}

/** Gives the page time to tell the user why Ombrel restarts. */
const RELAUNCH_MS = 700

/**
 * Restarts Ombrel. Open files, caches and timers belong to the active space, and only a restart is sure to end all of
 * them.
 */
export function relaunchApp(): void {
  setRunningWork({ isRelaunching: true })
  setTimeout(() => {
    desktop.application.relaunch()
    desktop.application.exit(0)
  }, RELAUNCH_MS)
}

/** Temporary names for a new link and for the link that it replaces. */
const freshLink = (entry: string) => `${dataPath(entry)}.link-${process.pid}`
const formerLink = (entry: string) => `${dataPath(entry)}.old-${process.pid}`

function rearrange(work: (step: Step) => void): void {
  try {
    allOrNothing(work)
  } finally {
    for (const entry of ENTRIES) {
      removeQuietly(freshLink(entry))
      removeQuietly(formerLink(entry))
    }
  }
}

function layLinks(space: string, step: Step): void {
  makeFolder(spaceDir(space), step)
  for (const entry of DIR_ENTRIES) makeFolder(join(spaceDir(space), entry), step)
  const entries = ENTRIES.filter((entry) => linkAt(dataPath(entry)) !== linkInto(space, entry))
  // First creates everything that needs space on the disk, including what is needed to undo the change. If the disk is
  // full, no fixed name has changed yet.
  for (const entry of entries) {
    const former = linkAt(dataPath(entry))
    layLink(linkInto(space, entry), freshLink(entry))
    if (former !== null) layLink(former, formerLink(entry))
  }
  for (const entry of entries) {
    const top = dataPath(entry)
    // The new link is renamed over the old one, so that the name is never missing: the local service may be writing to
    // it.
    step(
      () => renameSync(freshLink(entry), top),
      () => (isThere(formerLink(entry)) ? renameSync(formerLink(entry), top) : rmSync(top)),
    )
  }
}

function layLink(to: string, path: string): void {
  rmSync(path, { force: true })
  symlinkSync(to, path)
}

function makeFolder(path: string, step: Step): void {
  if (isThere(path)) return
  step(
    () => mkdirSync(path, { recursive: true, mode: 0o700 }),
    () => rmdirSync(path),
  )
}

/**
 * Moves files and folders that lie where a link belongs into the space that was active until now. Either something has
 * replaced the link, or they are older than the spaces.
 */
function moveMisplaced(space: string, step: Step): void {
  for (const entry of ENTRIES) {
    const top = dataPath(entry)
    // A broken link that is not Ombrel's is simply replaced.
    if (!existsSync(top) || leadsIntoSpace(linkAt(top), entry)) continue
    makeFolder(spaceDir(space), step)
    moveIntoSpace(entry, space, step)
  }
}

function moveIntoSpace(entry: string, space: string, step: Step): void {
  const top = dataPath(entry)
  const target = join(spaceDir(space), entry)
  const elsewhere = linkAt(top)
  if (elsewhere === null) {
    // A file replaces the one in the space, but a folder that the space already has is kept.
    if (DIR_ENTRIES.includes(entry)) makeWay(target, entry, step)
    move(top, target, step)
  } else {
    // The user keeps this data elsewhere and has put a link here. A relative link would lead to the wrong place from
    // the space.
    const destination = resolve(dataPath(), elsewhere)
    if (linkAt(target) === destination) return
    makeWay(target, entry, step)
    step(
      () => symlinkSync(destination, target),
      () => rmSync(target),
    )
  }
  console.log(`[userSpace] moved ~/.ombrel/${entry} → ${linkInto(space, entry)}`)
}

/** Frees a name in the space: renames what lies there, or removes an empty folder. */
function makeWay(target: string, entry: string, step: Step): void {
  if (!isThere(target)) return
  if (lstatSync(target).isDirectory() && readdirSync(target).length === 0) {
    step(
      () => rmdirSync(target),
      () => mkdirSync(target),
    )
    return
  }
  const kept = `${target}.before-${Date.now()}`
  move(target, kept, step)
  console.log(`[userSpace] ${entry}: space already had one — kept as ${kept}`)
}

function move(from: string, to: string, step: Step): void {
  step(
    () => renameSync(from, to),
    () => renameSync(to, from),
  )
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true })
  } catch {
    // A leftover does no harm.
  }
}

function linkInto(space: string, entry: string): string {
  return `users/${space}/${entry}`
}

/** Returns where a link points to; null when there is no link at this path. */
function linkAt(path: string): string | null {
  return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ? readlinkSync(path) : null
}

/** Returns whether a link leads to this entry of a space. Earlier versions wrote absolute links. */
function leadsIntoSpace(link: string | null, entry: string): boolean {
  const [, ofSpace] = /^(?:\/(?:.*\/)?\.ombrel\/)?users\/[^/]+\/([^/]+)$/.exec(link ?? '') ?? []
  return ofSpace === entry
}

/** Unlike `existsSync`, also returns true for a broken link. */
function isThere(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined
}
