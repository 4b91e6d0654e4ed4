// Several accounts can use one machine in turn. Each has a space of its own in `users/<space>`, and the fixed names at
// the top of the data folder are links into the active one, so that no other module has to know about spaces.
//
// Another account's space is only chosen here, in `users/.next`, and opened by the next start: whatever still runs and
// writes until then writes into the space that it belongs to.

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

/** The space of whoever is not signed in. */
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

/** Why the space that was chosen for this start could not be opened; the one before is still the active one then. */
let refusal: unknown = null

export function whyNotOpened(): unknown {
  return refusal
}

/** Opens the space that was chosen for this start, or else the one before, before anything reads the data folder. */
export function openUserSpace(): void {
  refusal = null
  try {
    openChosenSpace()
  } catch (error) {
    refusal = error
    console.error('[userSpace] the chosen space could not be opened:', error)
  }
  ensureUserSpaces()
}

/** Lays the links into the active space again; what lies at the top of the data folder in their place moves there. */
export function ensureUserSpaces(): void {
  try {
    const space = activeSpace()
    rearrange((step) => {
      moveStrays(space, step)
      layLinks(space, step)
    })
    if (!existsSync(activePath())) writeFileAtomicSync(activePath(), `${space}\n`)
  } catch (error) {
    console.error('[userSpace] setup failed — running on the shared layout:', error)
  }
}

/** Has the next start open this space. Throws a sentence for the user when that can't be stored. */
export function chooseSpace(space: string): void {
  writeFileAtomicSync(chosenPath(), `${space}\n`)
}

/** The space that the next start opens, when it is another one. */
export function chosenSpace(): string | null {
  return spaceNamedIn(chosenPath())
}

/** The next start opens the active space again. One that stays is put right then, once it is known who is signed in. */
export function forgetChoice(): void {
  removeQuietly(chosenPath())
}

/** Makes the work that was done while signed out the account's own, if the account is new on this machine. */
export function adoptLocalSpace(space: string): boolean {
  if (!takesOverLocalSpace(space)) return false
  chooseSpace(space)
  openChosenSpace()
  return true
}

export function takesOverLocalSpace(space: string): boolean {
  return space !== LOCAL_SPACE && activeSpace() === LOCAL_SPACE && !existsSync(spaceDir(space))
}

/** All of it or nothing, and where the application ends in the middle, the next start does the rest. */
function openChosenSpace(): void {
  const space = chosenSpace()
  const current = activeSpace()
  if (space === null || space === current) {
    forgetChoice()
    return
  }
  const adopts = takesOverLocalSpace(space)
  rearrange((step) => {
    moveStrays(current, step)
    if (adopts && existsSync(spaceDir(current))) move(spaceDir(current), spaceDir(space), step)
    layLinks(space, step)
    renameSync(chosenPath(), activePath())
  })
  console.log(`[userSpace] ${adopts ? `local space adopted by ${space}` : `active space → ${space}`}`)
}

/** So long a page may still tell the user why. */
const RELAUNCH_MS = 700

/** Open files, caches and timers belong to the active space: only a new start is sure to drop them. */
export function relaunchApp(): void {
  setRunningWork({ isRelaunching: true })
  setTimeout(() => {
    desktop.application.relaunch()
    desktop.application.exit(0)
  }, RELAUNCH_MS)
}

/** The links that are being laid, and those whose place they take. */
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
  // What needs room on the disk fails here, before a name has changed; so does what would take the change back.
  for (const entry of entries) {
    const former = linkAt(dataPath(entry))
    layLink(linkInto(space, entry), freshLink(entry))
    if (former !== null) layLink(former, formerLink(entry))
  }
  for (const entry of entries) {
    const top = dataPath(entry)
    // Renamed over the old link, so that the name is never missing: the local service may write through it now.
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

/** Moves what something wrote over a link into the space that was active then, and what lay there before there were spaces. */
function moveStrays(space: string, step: Step): void {
  for (const entry of ENTRIES) {
    const top = dataPath(entry)
    // A link of somebody else's that leads nowhere gives way to ours.
    if (!existsSync(top) || isOurs(linkAt(top), entry)) continue
    makeFolder(spaceDir(space), step)
    moveIntoSpace(entry, space, step)
  }
}

function moveIntoSpace(entry: string, space: string, step: Step): void {
  const top = dataPath(entry)
  const target = join(spaceDir(space), entry)
  const elsewhere = linkAt(top)
  if (elsewhere === null) {
    // A file takes the place of the one that the space has.
    if (DIR_ENTRIES.includes(entry)) makeWay(target, entry, step)
    move(top, target, step)
  } else {
    // The user keeps this data elsewhere. A relative link would lose it from its new place.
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

/** What the space has there already is kept beside it. */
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
    // Whatever stays does no harm.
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
