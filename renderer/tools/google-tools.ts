// The tools of Google Workspace are connected in the chat, which leads the user through the set-up, and share one sign-in.

import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { setUpGoogle } from '../google/set-up-google.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import type { ToolEntry } from './catalogue.ts'

const TEXTS = {
  en: { failed: "Couldn't sign out of Google — try again.", done: 'Signed out of Google.' },
  zh: { failed: '没能退出 Google，再试一次。', done: '已退出 Google。' },
}

/** Begins the set-up in the chat, in place of the dialog. */
export async function connectGoogle({ service }: ToolEntry): Promise<void> {
  useApp.getState().setToolsOpen(false)
  await setUpGoogle(service)
}

/** Returns what went wrong, or null when the user is signed out. */
export async function disconnectGoogle(): Promise<string | null> {
  const texts = TEXTS[languageNow()]
  try {
    await ombrel.google.disconnect(false)
  } catch {
    return texts.failed
  }
  showActionToast(texts.done)
  return null
}
