// Which meeting's screen is read: one at a time, the one that is being recorded, and only while its user wants it.

import type { ActiveSession, ScreenTextState } from '../../../shared/contract/recording.ts'
import { errMsg } from '../../../shared/text.ts'
import { getRecordingConsentSettings } from '../../foundation/settings.ts'
import { ensureScreenPermission, maySeeScreen } from '../../foundation/system/screen-access.ts'
import { folderForId, readSession } from '../../meetings/meeting-folders.ts'
import { getActiveSession } from '../../service/active-session.ts'
import { NewLines } from './new-lines.ts'
import { allowFront, beginReading, endReading, type Reading } from './screen-reading.ts'

let latest: Reading | null = null
/** The meeting that is read as soon as it may be. Whatever is wished later takes its place. */
let wished: string | null = null
let wasPermissionRefused = false

function running(): Reading | null {
  return latest?.state.on ? latest : null
}

function readingOf(sessionId: string): Reading | null {
  return running()?.state.sessionId === sessionId ? running() : null
}

export async function screenTextState(sessionId: string): Promise<ScreenTextState> {
  const reading = readingOf(sessionId)
  if (reading) return reading.state
  // Whoever wants no reading is not reminded in each meeting that it lacks a permission.
  return offState(sessionId, getRecordingConsentSettings().readScreen && !(await maySeeScreen()))
}

/** Whether nobody has switched it off while it waits. */
export function isWished(sessionId: string): boolean {
  return wished === sessionId
}

function offState(sessionId: string, needsPermission: boolean): ScreenTextState {
  return { sessionId, on: false, frames: 0, lines: 0, ...(needsPermission && { needsPermission }) }
}

/** `quiet` asks nobody for the permission. */
export async function setScreenText(
  sessionId: string,
  on: boolean,
  { quiet = false } = {},
): Promise<ScreenTextState> {
  const folder = folderForId(sessionId)
  const reading = readingOf(sessionId)
  if (!on) {
    if (isWished(sessionId)) wished = null
    if (reading) endReading(reading, 'switched off')
    return screenTextState(sessionId)
  }
  if (reading) return reading.state

  wished = sessionId
  if (!(await isAllowed(quiet))) return offState(sessionId, true)
  const session = await getActiveSession()
  if (!isWished(sessionId) || session?.id !== sessionId) return screenTextState(sessionId)
  wished = null
  keepReadingOnly(undefined, 'another session')
  latest = beginReading(sessionId, {
    startedAt: Date.parse(session.startedAt ?? '') || Date.now(),
    languages: languagesFor(session),
    newLines: new NewLines(readSession(folder)?.participants ?? []),
  })
  return latest.state
}

/** Whoever has refused once is not asked again. */
async function isAllowed(quiet: boolean): Promise<boolean> {
  if (await maySeeScreen()) return true
  if (quiet || wasPermissionRefused) return false
  const isGranted = await ensureScreenPermission('to read the shared screen', 'switch this on again')
  wasPermissionRefused = !isGranted
  return isGranted
}

/** A recording has begun. */
export async function autoStartScreenText(sessionId: string): Promise<void> {
  if (!getRecordingConsentSettings().readScreen) return
  await setScreenText(sessionId, true, { quiet: true }).catch((error) =>
    console.warn('[screenText] not begun:', errMsg(error)),
  )
}

/** The user's choice for all meetings counts for the running one as well. */
export async function applyScreenReading(isWanted: boolean): Promise<void> {
  if (!isWanted) {
    wished = null
    keepReadingOnly(undefined, 'off in the settings')
    return
  }
  const session = await getActiveSession()
  if (session) await autoStartScreenText(session.id)
}

/** Lets the window in front be read while no meeting application is on the screen, in this meeting only. */
export async function setScreenTextFront(sessionId: string, isAllowed: boolean): Promise<ScreenTextState> {
  const reading = readingOf(sessionId)
  if (reading) allowFront(reading, isAllowed)
  return screenTextState(sessionId)
}

/** Ends the reading of any other meeting. */
export function keepReadingOnly(sessionId: string | undefined, reason = 'recording ended'): void {
  const reading = running()
  if (reading && reading.state.sessionId !== sessionId) endReading(reading, reason)
}

function languagesFor(session: ActiveSession): string[] {
  const language = (session.language ?? '').toLowerCase()
  if (/^(?:yue|zh-(?:tw|hk)$)/.test(language)) return ['zh-Hant', 'zh-Hans', 'en-US']
  if (/^(?:zh|mixed$|multi$)/.test(language)) return ['zh-Hans', 'zh-Hant', 'en-US']
  if (language.startsWith('ja')) return ['ja', 'en-US']
  if (language.startsWith('ko')) return ['ko', 'en-US']
  if (language.startsWith('en')) return ['en-US', 'zh-Hans']
  return ['en-US', 'zh-Hans', 'zh-Hant']
}
