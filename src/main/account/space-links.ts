// The links from the fixed names at the top of the data folder, such as `wiki`, into the space of an account. Every
// change consists of steps that can be undone.

import {
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readlinkSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  symlinkSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { dataPath } from '../foundation/data-folder.ts'

/** Does something, and remembers how to undo it. */
type Step = (act: () => void, takeBack: () => void) => void

/** The fixed names: folders and files in the data folder that each account has for itself. */
const DIR_ENTRIES = ['wiki', 'data', 'bot', 'memory', 'eval', 'index', 'chat-attachments']
const FILE_ENTRIES = ['HEARTBEAT.md']
const ENTRIES = [...DIR_ENTRIES, ...FILE_ENTRIES]

/** Returns the folder of a space. */
export function spaceDir(space: string): string {
  return dataPath('users', space)
}

/** Temporary names for a new link and for the link that it replaces. */
const freshLink = (entry: string) => `${dataPath(entry)}.link-${process.pid}`
const formerLink = (entry: string) => `${dataPath(entry)}.old-${process.pid}`

/** Changes links completely or not at all, and removes what was only needed for the change. */
export function changeLinks(work: (step: Step) => void): void {
  try {
    allOrNothing(work)
  } finally {
    for (const entry of ENTRIES) {
      removeQuietly(freshLink(entry))
      removeQuietly(formerLink(entry))
    }
  }
}

/**
 * Runs `work`, which consists of steps. When a step fails, undoes all earlier ones, beginning with the last, and throws
 * the error.
 */
function allOrNothing(work: (step: Step) => void): void {
  const done: (() => void)[] = []
  try {
    work((act, takeBack) => {
      act()
      done.push(takeBack)
    })
  } catch (error) {
    for (const takeBack of done.toReversed()) {
      try {
        takeBack()
      } catch (failure) {
        console.error('[userSpace] a step could not be taken back; the next start mends it:', failure)
      }
    }
    throw error
  }
}

/** Makes the fixed names links into this space, and creates the folders to which they lead. */
export function layLinks(space: string, step: Step): void {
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
 * replaced the link, or they are older than the spaces. Returns the new paths of what lay in their place in the space.
 */
export function moveMisplaced(space: string, step: Step): string[] {
  const kept: string[] = []
  for (const entry of ENTRIES) {
    const top = dataPath(entry)
    if (!isThere(top) || spaceIn(linkAt(top), entry) !== null) continue
    // The user's own link may lead to a disk that isn't connected now. It is kept, unless the space has data already.
    if (!existsSync(top) && hasContent(join(spaceDir(space), entry))) continue
    makeFolder(spaceDir(space), step)
    const before = moveIntoSpace(entry, space, step)
    if (before) kept.push(before)
  }
  return kept
}

function moveIntoSpace(entry: string, space: string, step: Step): string | null {
  const top = dataPath(entry)
  const target = join(spaceDir(space), entry)
  const elsewhere = linkAt(top)
  let kept: string | null = null
  if (elsewhere === null) {
    // A file replaces the one in the space, but a folder that the space already has is kept.
    if (DIR_ENTRIES.includes(entry)) kept = makeWay(target, entry, step)
    move(top, target, step)
  } else {
    // The user keeps this data elsewhere and has put a link here. A relative link would lead to the wrong place from
    // the space.
    const destination = resolve(dataPath(), elsewhere)
    if (linkAt(target) === destination) return null
    kept = makeWay(target, entry, step)
    step(
      () => symlinkSync(destination, target),
      () => rmSync(target),
    )
  }
  console.log(`[userSpace] moved ~/.ombrel/${entry} → ${linkInto(space, entry)}`)
  return kept
}

/** Frees a name in the space: renames what lies there and returns its new path, or removes an empty folder. */
function makeWay(target: string, entry: string, step: Step): string | null {
  if (!isThere(target)) return null
  if (lstatSync(target).isDirectory() && readdirSync(target).length === 0) {
    step(
      () => rmdirSync(target),
      () => mkdirSync(target),
    )
    return null
  }
  const kept = `${target}.before-${Date.now()}`
  move(target, kept, step)
  console.log(`[userSpace] ${entry}: space already had one — kept as ${kept}`)
  return kept
}

export function move(from: string, to: string, step: Step): void {
  step(
    () => renameSync(from, to),
    () => renameSync(to, from),
  )
}

export function removeQuietly(path: string): void {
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

/**
 * Returns the space to whose entry a link leads; null when it leads elsewhere. Earlier versions wrote absolute links.
 */
function spaceIn(link: string | null, entry: string): string | null {
  const [, space, ofSpace] = /^(?:\/(?:.*\/)?\.ombrel\/)?users\/([^/]+)\/([^/]+)$/.exec(link ?? '') ?? []
  return space !== undefined && ofSpace === entry ? space : null
}

/** Returns the space into which all links lead; null when they don't agree. */
export function linkedSpace(): string | null {
  const spaces = new Set(DIR_ENTRIES.map((entry) => spaceIn(linkAt(dataPath(entry)), entry)))
  const [space = null] = spaces
  return spaces.size === 1 ? space : null
}

/** Returns the places outside of the data folder that the user has linked to, and that are missing now. */
export function missingPlaces(space: string): string[] {
  const paths = ENTRIES.map((entry) => join(spaceDir(space), entry))
  return paths.flatMap((path) => (existsSync(path) ? [] : (linkAt(path) ?? [])))
}

function hasContent(path: string): boolean {
  const known = statSync(path, { throwIfNoEntry: false })
  return known !== undefined && (!known.isDirectory() || readdirSync(path).length > 0)
}

/** Unlike `existsSync`, also returns true for a broken link. */
function isThere(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined
}
