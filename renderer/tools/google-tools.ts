// The tools of Google Workspace are connected in the chat, which leads the user through the set-up, and share one sign-in.

import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import type { ToolEntry } from './catalogue.ts'
import type { Connections } from './tool-state.ts'

/** Begins the set-up in the chat, in place of the dialog. */
export async function connectGoogle({ service }: ToolEntry, google: Connections['google']): Promise<void> {
  const { setToolsOpen, sendToChat } = useApp.getState()
  setToolsOpen(false)
  const isMissing = google?.services.includes(service!) !== true
  // Gmail needs the user's own Google project. Asked for a second time, this would delete the project that is there.
  if (service === 'gmail' && isMissing && google?.clientSource !== 'own') {
    await ombrel.google.action('use_own').catch(() => {})
  }
  sendToChat('/setup google')
}

/** Returns what went wrong, or null when the user is signed out. */
export async function disconnectGoogle(): Promise<string | null> {
  try {
    await ombrel.google.disconnect(false)
  } catch {
    return "Couldn't sign out of Google — try again."
  }
  showActionToast('Signed out of Google — Calendar, Docs, Sheets and Drive.')
  return null
}
