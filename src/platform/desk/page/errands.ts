// What the core asks of the browser.

import { errMsg } from '../../../shared/text.ts'
import type { Errand, Report } from '../server/wire.ts'
import { element } from './element.ts'
import { readBytes, scalePicture } from './pictures.ts'
import { takeScreenPicture } from './screen-picture.ts'

export async function runErrand(
  task: Errand,
  errand: number,
  report: (report: Report) => void,
): Promise<void> {
  try {
    report({ kind: 'errand-done', errand, result: await run(task) })
  } catch (error) {
    report({ kind: 'errand-failed', errand, message: `The browser refused: ${errMsg(error)}` })
  }
}

async function run(task: Errand): Promise<string | null> {
  if (task.kind === 'write-text') await navigator.clipboard.writeText(task.text)
  if (task.kind === 'write-image') {
    const bytes = Uint8Array.from(atob(task.png), (letter) => letter.charCodeAt(0))
    const picture = new Blob([bytes], { type: 'image/png' })
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
  }
  if (task.kind === 'read-text') return readText(task.mayAsk ?? false)
  if (task.kind === 'read-image') return readImage()
  if (task.kind === 'paste') return paste(task.text)
  if (task.kind === 'take-picture') return takeScreenPicture()
  if (task.kind === 'scale-picture') return scalePicture(task.url, task.maxWidth, task.type)
  return task.kind === 'open-link' ? openLink(task.url) : null
}

/** Unless it may ask, null where the person has not allowed it before: the question would come out of the blue. */
async function readText(mayAsk: boolean): Promise<string | null> {
  if (mayAsk) return navigator.clipboard.readText().catch(explainRefusal)
  const { state } = await navigator.permissions.query({ name: 'clipboard-read' as PermissionName })
  return state === 'granted' ? navigator.clipboard.readText() : null
}

function explainRefusal(error: Error): never {
  // It also refuses to read for a page that the person has turned away from.
  const isForbidden = error.name === 'NotAllowedError' && document.hasFocus()
  throw isForbidden ? new Error('it needs your permission to read what you have copied.') : error
}

async function readImage(): Promise<string | null> {
  const copied = await navigator.clipboard.read()
  const item = copied.find(({ types }) => types.includes('image/png'))
  return item ? readBytes(await item.getType('image/png')) : null
}

function paste(text: string): string {
  const { activeElement } = document
  // The page then hears of it as of anything that is typed, and can take it back.
  const focused = activeElement instanceof HTMLIFrameElement ? activeElement.contentDocument! : document
  return focused.execCommand('insertText', false, text) ? 'inserted' : 'nowhere'
}

function openLink(url: string): 'open' | 'blocked' {
  if (!navigator.userActivation.isActive) return 'blocked'
  const link = element('a', { href: url, rel: 'noopener noreferrer' })
  // A mail address starts the mail program and needs no tab.
  if (url.startsWith('http')) link.target = '_blank'
  link.click()
  return 'open'
}
