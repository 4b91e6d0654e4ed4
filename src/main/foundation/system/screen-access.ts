// Whether Ombrel may see the windows of other applications. Users allow this in the system settings only.

import { desktop } from '../../../platform/desktop.ts'
import { hasAssistHelper, isScreenGranted, openPrivacyPane } from './permissions.ts'

const DETAIL =
  'Without it, macOS lets us capture only the wallpaper — no window content. Flip "Ombrel" on under System Settings → Privacy & Security → Screen Recording, then'
const FROM_SOURCES =
  'Running from a terminal or IDE in development? macOS attributes the permission to THAT app (e.g. Terminal / Visual Studio Code) — enable the launcher app instead, then restart it.'

/** Checks without asking the user. The permission of the assist helper is enough for the application too. */
export async function maySeeScreen(): Promise<boolean> {
  return process.platform !== 'darwin' || (await desktop.pictures.mayTake(false)) || isScreenGranted()
}

/**
 * Returns whether Ombrel may take pictures of the screen. If not, a dialog tells the user where to allow it. `purpose`
 * says what needs the permission, and `then` what to do afterwards.
 */
export async function ensureScreenPermission(purpose: string, then: string): Promise<boolean> {
  if (process.platform !== 'darwin') return true
  // If there is an assist helper, it takes the pictures, so it needs the permission.
  const hasHelper = hasAssistHelper()
  const isGranted = hasHelper ? await isScreenGranted() : await mayTakePictures()
  if (isGranted) return true

  const detail = `${DETAIL} ${then} — no restart needed.`
  const answer = await desktop.dialogs.ask({
    kind: 'info',
    message: `Ombrel needs Screen Recording permission ${purpose}`,
    detail: hasHelper ? detail : `${detail} ${FROM_SOURCES}`,
    buttons: ['Open System Settings', 'Cancel'],
    defaultButton: 0,
    cancelButton: 1,
  })
  if (answer === 0) openPrivacyPane('ScreenCapture')
  return false
}

async function mayTakePictures(): Promise<boolean> {
  return (await desktop.pictures.mayTake(false)) || desktop.pictures.mayTake(true)
}
