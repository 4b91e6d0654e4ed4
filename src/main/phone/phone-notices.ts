// Notices in the main window about what comes from the phone.

import { type Texts, textIn } from '../../shared/interface-language.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { getMainWindow, sendToMainWindowQuiet } from '../windows/main-window.ts'

const told = new Set<string>()

/**
 * Tells the user about a problem that only they can solve. The mailbox is read every few minutes, so `matter`
 * identifies the problem, and each one is shown only once. That happens while the user is in the main window, where
 * they see it. The mailbox is also read whenever they come there.
 */
export function tellOnce(matter: string, texts: Texts): void {
  if (told.has(matter) || !getMainWindow()?.isFocused()) return
  told.add(matter)
  console.warn(`[mobileSync] ${texts.en}`)
  sendToMainWindowQuiet('recording:notice', { text: texts[resolveUiLanguage()], action: 'settings' })
}

export const NO_KEY: Texts = {
  en: "Your iPhone sent something, but this Mac couldn't get the account's sync key yet — it keeps trying. Check you're signed in and online.",
  zh: 'iPhone 发来了内容，但这台 Mac 还没拿到账号的同步密钥——会继续尝试。请确认已登录并联网。',
}
export const OTHER_KEY: Texts = {
  en: "Something from your iPhone was encrypted under a key this Mac doesn't have — an earlier pairing, most likely. On the iPhone, open that item and choose Send to Mac again.",
  zh: 'iPhone 发来的一项内容是用这台 Mac 没有的密钥加密的——多半是以前配对时的。请在 iPhone 上打开它，再发送到 Mac 一次。',
}
export const NOT_ENCRYPTED: Texts = {
  en: 'Something unencrypted arrived in your iPhone mailbox and was left there. Update Ombrel on the iPhone if it is still sending the old way.',
  zh: 'iPhone 发来了未加密的内容，没有接收。如果 iPhone 上的 Ombrel 还在用旧方式发送，请更新它。',
}
export const UNREADABLE: Texts = {
  en: "Something your iPhone sent couldn't be read on this Mac. Send it again from the phone.",
  zh: 'iPhone 发来的一项内容在这台 Mac 上读不出来。请从手机再发一次。',
}

export function tellSaved(title: string, source: string): void {
  const text = textIn(resolveUiLanguage(), {
    en: `Saved from your iPhone: “${title}” is in Knowledge${source && ` (from ${source})`}.`,
    zh: `已从 iPhone 保存：「${title}」在知识库里了${source && `（来自 ${source}）`}。`,
  })
  sendToMainWindowQuiet('recording:notice', { text, action: 'knowledge' })
}
