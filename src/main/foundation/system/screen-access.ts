// Whether Ombrel may see what other applications show. The user grants it in the system's settings only.

import { desktop } from '../../../platform/desktop.ts'
import { hasAssistHelper, isScreenGranted, openPrivacyPane } from './permissions.ts'

const DETAIL =
  'Without it, macOS lets us capture only the wallpaper — no window content. Flip "Ombrel" on under System Settings → Privacy & Security → Screen Recording, then'
const FROM_SOURCES =
  'Running from a terminal or IDE in development? macOS attributes the permission to THAT app (e.g. Terminal / Visual Studio Code) — enable the launcher app instead, then restart it.'

/** Without asking anybody. The grant of the helper is good for the application too. */
export async function maySeeScreen(): Promise<boolean> {
  return process.platform !== 'darwin' || (await desktop.pictures.mayTake(false)) || isScreenGranted()
}

/** When it may not, the user is told where to allow it: what needs it, and what to do afterwards. */
export async function ensureScreenPermission(purpose: string, then: string): Promise<boolean> {
  if (process.platform !== 'darwin') return true
  // The helper takes the pictures where there is one, so it is the one that needs the grant.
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
