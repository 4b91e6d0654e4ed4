// Decides whether the screen of a meeting is read. There is one reading at a time, that of the meeting that is being
// recorded, and only while the user wants it.

import type { ActiveSession } from '../../../shared/contract/recording.ts'
import type { ScreenTextState } from '../../../shared/contract/screen-text.ts'
import { errMsg } from '../../../shared/text.ts'
import { text } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { readSetting } from '../../foundation/settings.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { ensureScreenPermission, maySeeScreen } from '../../foundation/system/screen-access.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { folderForId, readSession } from '../../meetings/meeting-folders.ts'
import { getActiveSession } from '../../service/active-session.ts'
import { recorder } from '../recorder.ts'
import { NewLines } from './new-lines.ts'
import { allowFront, beginReading, endReading, type Reading } from './screen-reading.ts'

/**
 * The meeting whose screen was read last, unless the user has switched that off. If Ombrel ends in the middle of the meeting, the next
 * start goes on reading.
 */
const wasRead = stateFile(
  () => dataPath('data', 'screen-reading.json'),
  ({ meeting }) => ({ meeting: text(meeting) }),
)

let latest: Reading | null = null
/**
 * The id of the meeting whose screen the user wants to have read, while that waits for the permission. A later wish
 * replaces it.
 */
let wantedMeeting: string | null = null
let wasPermissionRefused = false

function runningReading(): Reading | null {
  return latest?.state.on ? latest : null
}

function readingOf(sessionId: string): Reading | null {
  return runningReading()?.state.sessionId === sessionId ? runningReading() : null
}

export async function screenTextState(sessionId: string): Promise<ScreenTextState> {
  const reading = readingOf(sessionId)
  if (reading) return reading.state
  // A user who has switched reading off is not reminded in each meeting that the permission is missing.
  return offState(sessionId, readSetting('readScreen') && !(await maySeeScreen()))
}

/** Returns false when the user has changed their mind while reading waits for the permission. */
export function isReadingWanted(sessionId: string): boolean {
  return wantedMeeting === sessionId
}

function offState(sessionId: string, needsPermission: boolean): ScreenTextState {
  return { sessionId, on: false, frames: 0, lines: 0, ...(needsPermission && { needsPermission }) }
}

/** Switches reading on or off for a meeting. With `quiet`, the user is not asked for a missing permission. */
export async function setScreenText(
  sessionId: string,
  on: boolean,
  { quiet = false } = {},
): Promise<ScreenTextState> {
  const folder = folderForId(sessionId)
  const reading = readingOf(sessionId)
  if (!on) {
    if (isReadingWanted(sessionId)) wantedMeeting = null
    if (wasRead.read().meeting === sessionId) remember('')
    if (reading) endReading(reading, 'switched off')
    return screenTextState(sessionId)
  }
  if (reading) return reading.state

  wantedMeeting = sessionId
  if (!(await isAllowed(quiet))) return offState(sessionId, true)
  const session = await getActiveSession()
  if (!isReadingWanted(sessionId) || session?.id !== sessionId) return screenTextState(sessionId)
  wantedMeeting = null
  const recording = recorder.follow(session)
  const begun = beginReading(sessionId, {
    startedAt: Date.parse(session.startedAt ?? '') || Date.now(),
    languages: languagesFor(session),
    newLines: new NewLines(readSession(folder)?.participants ?? []),
  })
  latest = begun
  recording.ended.on(() => endReading(begun, 'recording ended'))
  remember(sessionId)
  return begun.state
}

function remember(meeting: string): void {
  tryOrLog('[screenText] not stored whether reading is on:', () => wasRead.write({ meeting }))
}

/** Whether the screen may be read. A user who has refused once is not asked again. */
async function isAllowed(quiet: boolean): Promise<boolean> {
  if (await maySeeScreen()) return true
  if (quiet || wasPermissionRefused) return false
  const isGranted = await ensureScreenPermission(
    { en: 'to read the shared screen', zh: '读取共享屏幕' },
    { en: 'switch this on again', zh: '再打开这个开关' },
  )
  wasPermissionRefused = !isGranted
  return isGranted
}

/** Begins to read the screen of a recording that has just begun, if the settings say so. */
export async function autoStartScreenText(sessionId: string): Promise<void> {
  if (readSetting('readScreen')) await beginUnasked(sessionId)
}

/** Goes on reading the screen of a recording during which Ombrel, or only the local service, was away. */
export async function resumeScreenText(sessionId: string): Promise<void> {
  if (wasRead.read().meeting === sessionId) await beginUnasked(sessionId)
}

async function beginUnasked(sessionId: string): Promise<void> {
  await setScreenText(sessionId, true, { quiet: true }).catch((error) =>
    console.warn('[screenText] not begun:', errMsg(error)),
  )
}

/** Applies the user's choice in the settings, which is about all meetings, to the running one at once. */
export async function applyScreenReading(isWanted: boolean): Promise<void> {
  if (!isWanted) {
    wantedMeeting = null
    remember('')
    endScreenReading('off in the settings')
    return
  }
  const session = await getActiveSession()
  if (session) await autoStartScreenText(session.id)
}

/**
 * Allows or forbids reading the window in front while no meeting application is on the screen. The choice holds for
 * this meeting only.
 */
export async function setScreenTextFront(sessionId: string, isAllowed: boolean): Promise<ScreenTextState> {
  const reading = readingOf(sessionId)
  if (reading) allowFront(reading, isAllowed)
  return screenTextState(sessionId)
}

/** Stops reading the screen, whatever meeting it belongs to. */
export function endScreenReading(reason: string): void {
  if (latest) endReading(latest, reason)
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
