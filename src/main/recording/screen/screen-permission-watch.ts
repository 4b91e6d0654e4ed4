// On macOS the user can allow reading the screen only in the System Settings. The live window sends them there, and
// reading begins by itself once they have allowed it.

import type { ScreenTextState } from '../../../shared/contract/screen-text.ts'
import { delay } from '../../foundation/delay.ts'
import { requestScreen } from '../../foundation/system/permissions.ts'
import { maySeeScreen } from '../../foundation/system/screen-access.ts'
import { getActiveSession } from '../../service/active-session.ts'
import { isReadingWanted, setScreenText } from './screen-reader.ts'

const CHECK_MS = 3000
const WAIT_MS = 3 * 60_000

/** The ids of the meetings that wait for the permission. */
const waiting = new Set<string>()

export async function allowScreenTextAndStart(sessionId: string): Promise<ScreenTextState> {
  const state = await setScreenText(sessionId, true, { quiet: true })
  if (!state.needsPermission) return state
  const { screen } = await requestScreen()
  if (screen === 'granted' && isReadingWanted(sessionId))
    return setScreenText(sessionId, true, { quiet: true })
  void startOnceGranted(sessionId)
  return state
}

async function startOnceGranted(sessionId: string): Promise<void> {
  if (waiting.has(sessionId)) return
  waiting.add(sessionId)
  try {
    for (const end = Date.now() + WAIT_MS; Date.now() < end; ) {
      await delay(CHECK_MS)
      if (!isReadingWanted(sessionId)) return
      if ((await getActiveSession())?.id !== sessionId) return
      if (await maySeeScreen()) return void (await setScreenText(sessionId, true, { quiet: true }))
    }
  } finally {
    waiting.delete(sessionId)
  }
}
