// The tools of Google Workspace are connected in the chat, which leads the user through the set-up, and share one sign-in.

import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { setUpGoogle } from '../google/set-up-google.ts'
import { ombrel } from '../ombrel.ts'
import type { ToolEntry } from './catalogue.ts'

/** Begins the set-up in the chat, in place of the dialog. */
export async function connectGoogle({ service }: ToolEntry): Promise<void> {
  useApp.getState().setToolsOpen(false)
  await setUpGoogle(service)
}

/** Returns what went wrong, or null when the user is signed out. */
export async function disconnectGoogle(): Promise<string | null> {
  try {
    await ombrel.google.disconnect(false)
  } catch {
    return "Couldn't sign out of Google — try again."
  }
  showActionToast('Signed out of Google.')
  return null
}
