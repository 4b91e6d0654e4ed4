// Several accounts can use one machine in turn. The data of each lies in its space, the folder `users/<space>`. The
// fixed names at the top of the data folder, such as `wiki`, are links into the active space, so that no other module
// has to know about spaces. To change to the space of another account, its name is stored in `users/.next`, and the
// next start opens it. Whatever still runs until then writes into the space that it belongs to.
//
// After a log-out, a space of its own is open, in which nobody can see the account's data. What is recorded or saved
// there belongs to the account that has logged out, and joins its other data when it signs in again. After an account
// has been deleted, such a space is open too, but no account ever gets what is in it.

import { existsSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import type { Identity } from '../../shared/contract/daemon.ts'
import { BETWEEN_NAMES, type Texts, textIn } from '../../shared/interface-language.ts'
import { flushSoon, writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { readSetting, resolveUiLanguage, tryChangeSettings } from '../foundation/settings.ts'
import { bringHome } from './bring-home.ts'
import {
  changeLinks,
  layLinks,
  linkedSpace,
  missingPlaces,
  move,
  moveMisplaced,
  removeQuietly,
  spaceDir,
} from './space-links.ts'
import { setAccountSwitchNotice } from './switch-notice.ts'

/** The space that is open until somebody signs in for the first time. */
export const LOCAL_SPACE = 'local'
/**
 * Added to the name of an account's space, this names the space that is open after its log-out. The name of an
 * account's own space never contains a "+".
 */
const AFTER_LOG_OUT = '+signed-out'
/** Likewise, for the space that is open after the account has been deleted. */
const AFTER_DELETION = '+deleted'

const activePath = () => dataPath('users', '.active')
const chosenPath = () => dataPath('users', '.next')

/** Returns the space that belongs to an account, whose id becomes a safe name for a folder. */
export function spaceFor(identity: Identity): string {
  const userId = identity.signedIn ? (identity.userId ?? '').trim() : ''
  const space = userId.replace(/[^A-Za-z0-9_.@-]/g, '_').slice(0, 120)
  return isSpaceName(space) ? space : LOCAL_SPACE
}

export function activeSpace(): string {
  // Copies of a home folder often leave out hidden files. The links then still tell.
  return spaceNamedIn(activePath()) ?? linkedSpace() ?? LOCAL_SPACE
}

/** Returns the space that is open while nobody is signed in. */
export function signedOutSpace(): string {
  return spaceBeside(AFTER_LOG_OUT)
}

/**
 * Returns the space that is open after the active account has been deleted. The local space won't do: it may hold data
 * whose owner isn't known.
 */
export function spaceAfterDeletion(): string {
  return spaceBeside(AFTER_DELETION)
}

/** Returns the space with this ending beside that of the active account. Without such an account, the same one stays. */
function spaceBeside(ending: string): string {
  const space = activeSpace()
  const owner = ownerOf(space)
  return owner === null ? space : owner + ending
}

/** Returns the account's space to which the data of a space belongs; null when no account has it. */
export function ownerOf(space: string): string | null {
  return space === LOCAL_SPACE || space.endsWith(AFTER_DELETION) ? null : space.replace(AFTER_LOG_OUT, '')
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
  const space = activeSpace()
  const isHome = ownerOf(space) !== space || bringHome(spaceDir(space + AFTER_LOG_OUT), spaceDir(space))
  const missing = missingPlaces(space)
  const isMissing = missing.length > 0
  if (isHome && !isMissing) {
    // Earlier versions opened the local space after each log-out.
    const isUntold = ownerOf(space) === space && !readSetting('unclaimedWorkTold')
    if (isUntold && hasUnclaimedWork(LOCAL_SPACE)) tellOfUnclaimedWork(LOCAL_SPACE)
    return
  }
  const language = resolveUiLanguage()
  setAccountSwitchNotice(
    isMissing ? MISSING[language](missing.join(BETWEEN_NAMES[language])) : textIn(language, WAITS),
  )
}

const MISSING: Texts<(places: string) => string> = {
  en: (places) =>
    `Some of your data lies in ${places}, which is missing now. Connect that disk or bring the folder back, then restart Ombrel.`,
  zh: (places) => `你的部分数据放在 ${places}，现在找不到了。请接上那块磁盘或放回文件夹，然后重启 Ombrel。`,
}

const WAITS = {
  en: "Some of what you recorded or saved after logging out isn't here yet. Nothing is lost: make some room on the disk, then restart Ombrel.",
  zh: '退出登录后录下或保存的内容，有一部分还没有放回来。什么都没有丢：请清理出一些磁盘空间，然后重启 Ombrel。',
}

const REPLACED: Texts<(place: string) => string> = {
  en: (place) =>
    `Another folder has been put in the place of your data, and Ombrel shows what is in it. What was there before is kept, beginning with ${place}.`,
  zh: (place) =>
    `你的数据文件夹被换成了另一个，Ombrel 现在显示的是新文件夹里的内容。原来的内容还保留着，例如 ${place}。`,
}

/**
 * Makes the fixed names at the top of the data folder links into the active space. Files and folders that lie there
 * instead of a link are moved into the space.
 */
export function linkActiveSpace(): void {
  try {
    const space = activeSpace()
    let kept: string[] = []
    changeLinks((step) => {
      kept = moveMisplaced(space, step)
      layLinks(space, step)
    })
    const first = kept.find((path) => !/[\\/](?:index|eval)\.before-\d+$/.test(path))
    if (first) setAccountSwitchNotice(REPLACED[resolveUiLanguage()](first))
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

/**
 * Only the first account of this machine takes over what was done before. Once there are others, such data may be
 * theirs: it can come from a copied home folder or an earlier version.
 */
export function takesOverLocalSpace(space: string): boolean {
  return space !== LOCAL_SPACE && activeSpace() === LOCAL_SPACE && hasOnlyLocalSpace()
}

/** Whether no account has been signed in on this machine yet. */
export function hasOnlyLocalSpace(): boolean {
  return foldersIn(dataPath('users')).every((name) => name === LOCAL_SPACE)
}

/**
 * Whether a space holds meetings or notes that belong to no account: they were made while nobody was signed in, or a
 * copied home folder has brought them.
 */
export function hasUnclaimedWork(space: string): boolean {
  if (ownerOf(space) !== null) return false
  const folder = spaceDir(space)
  const wikis = foldersIn(join(folder, 'wiki')).map((wiki) => join(folder, 'wiki', wiki, 'raw'))
  return [join(folder, 'data', 'note-taking'), ...wikis].some((place) => foldersIn(place).length > 0)
}

export function tellOfUnclaimedWork(space: string): void {
  setAccountSwitchNotice(UNCLAIMED[resolveUiLanguage()](space))
  tryChangeSettings({ unclaimedWorkTold: true })
}

const UNCLAIMED: Texts<(space: string) => string> = {
  en: (space) =>
    `There are meetings or notes on this computer, and Ombrel doesn't know whose they are. So no account gets them: they stay in ~/.ombrel/users/${space}.`,
  zh: (space) =>
    `这台电脑上有一些会议或笔记，Ombrel 不知道是谁的，所以没有放进任何账号：它们还在 ~/.ombrel/users/${space}。`,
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
  changeLinks((step) => {
    moveMisplaced(current, step)
    if (adopts && existsSync(spaceDir(current))) move(spaceDir(current), spaceDir(space), step)
    layLinks(space, step)
    renameSync(chosenPath(), activePath())
  })
  // After a power cut, the data of whoever has logged out must not be open again.
  for (const path of [activePath(), dataPath()]) flushSoon(path)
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
