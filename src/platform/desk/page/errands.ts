// Errands are what the core lets the desk's page do because only a browser can: open links, use the clipboard, work on pictures.

import { errMsg } from '../../../shared/text.ts'
import type { Errand, Report } from '../wire.ts'
import { element } from './element.ts'
import { inGesture } from './gesture.ts'
import { readBytes, scalePicture } from './pictures.ts'
import { takeScreenPicture } from './screen-picture.ts'
import { say } from './words.ts'

export async function runErrand(
  task: Errand,
  errand: number,
  report: (report: Report) => void,
): Promise<void> {
  try {
    report({ kind: 'errand-done', errand, result: await run(task) })
  } catch (error) {
    const reason = errMsg(error)
    const message = say({ en: `The browser refused: ${reason}`, zh: `浏览器没有答应：${reason}` })
    report({ kind: 'errand-failed', errand, message })
  }
}

async function run(task: Errand): Promise<string | null> {
  if (task.kind === 'write-text') await inGesture(() => navigator.clipboard.writeText(task.text))
  if (task.kind === 'write-image') {
    const bytes = Uint8Array.from(atob(task.png), (letter) => letter.charCodeAt(0))
    const picture = new Blob([bytes], { type: 'image/png' })
    await inGesture(() => navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })]))
  }
  if (task.kind === 'read-text') return readText(task.mayAsk ?? false)
  if (task.kind === 'read-image') return readImage()
  if (task.kind === 'paste') return paste(task.text)
  if (task.kind === 'take-picture') return takeScreenPicture()
  if (task.kind === 'scale-picture') return scalePicture(task.url, task.maxWidth, task.type)
  return task.kind === 'open-link' ? openLink(task.url) : null
}

/** Reads the clipboard. Without `mayAsk`, returns null instead of letting the browser ask the user for permission. */
async function readText(mayAsk: boolean): Promise<string | null> {
  if (mayAsk) return inGesture(() => navigator.clipboard.readText()).catch(explainRefusal)
  const { state } = await navigator.permissions.query({ name: 'clipboard-read' as PermissionName })
  return state === 'granted' ? navigator.clipboard.readText() : null
}

function explainRefusal(error: Error): never {
  // The browser also refuses to read for a page without the focus, which isn't a matter of permission.
  const isForbidden = error.name === 'NotAllowedError' && document.hasFocus()
  if (!isForbidden) throw error
  throw new Error(
    say({
      en: 'it needs your permission to read what you have copied.',
      zh: '要读取你复制的内容，需要你先允许。',
    }),
  )
}

async function readImage(): Promise<string | null> {
  const copied = await inGesture(() => navigator.clipboard.read())
  const item = copied.find(({ types }) => types.includes('image/png'))
  return item ? readBytes(await item.getType('image/png')) : null
}

function paste(text: string): string {
  const { activeElement } = document
  // For the page, the text is then like typed text, and the user can undo it.
  const focused = activeElement instanceof HTMLIFrameElement ? activeElement.contentDocument! : document
  return focused.execCommand('insertText', false, text) ? 'inserted' : 'nowhere'
}

async function openLink(url: string): Promise<'open' | 'blocked'> {
  if (!navigator.userActivation.isActive) return 'blocked'
  // A mail address opens the mail program and needs no new tab.
  if (!url.startsWith('http')) {
    element('a', { href: url }).click()
    return 'open'
  }
  return inGesture(async () => openTab(url)).catch(() => 'blocked')
}

function openTab(url: string): 'open' {
  const tab = window.open(url)
  if (!tab) throw new Error('blocked')
  // The site must not get hold of this page.
  tab.opener = null
  return 'open'
}
