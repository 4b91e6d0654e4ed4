// Connects the desk with other programs: opens links and files in them, and reads and writes the clipboard.

import { type InterfaceLanguage, textIn } from '../../shared/interface-language.ts'
import type { Desktop } from '../desktop.ts'
import type { Notices } from './notifications.ts'
import type { Browser } from './server/browser.ts'
import { openAddress, openPath, revealPath } from './system-opener.ts'

export interface LinksAndClipboard {
  readonly open: Desktop['open']
  readonly clipboard: Desktop['clipboard']
  /** The links, files and folders that the core has opened, in this order. */
  readonly opened: string[]
  /** Pastes the text on the clipboard into the focused field. Returns false if there is no such field. */
  paste(): Promise<boolean>
  /** Call this when the user has copied a text in one of the windows. */
  copied(text: string): void
}

const TEXTS = {
  page: { en: 'Ombrel has a page for you', zh: 'Ombrel 为你打开了一个网页' },
  place: { en: 'It lies here', zh: '文件在这里' },
}

interface Means {
  browser: Browser
  notices: Notices
  language(): InterfaceLanguage
  /** Whether a browser can connect, in which the user would see an opened link. */
  isServed(): boolean
  mayStartPrograms: boolean
}

export function createLinksAndClipboard({
  browser,
  notices,
  language,
  isServed,
  mayStartPrograms,
}: Means): LinksAndClipboard {
  const opened: string[] = []
  let clipboardText = ''

  async function openInBrowser(url: string): Promise<void> {
    const answer = browser.isAttached() && (await browser.run({ kind: 'open-link', url }).catch(() => null))
    // Browsers only open a new tab right after a click, and the page may just be reloading. Then the user can click this notice.
    if (answer !== 'open') notices.show({ title: textIn(language(), TEXTS.page), body: url, link: url })
  }

  return {
    opened,
    open: {
      async link(url) {
        opened.push(url)
        if (/^(https?|mailto):/i.test(url)) return isServed() ? openInBrowser(url) : undefined
        const complaint = mayStartPrograms ? await openAddress(url) : ''
        if (complaint) throw new Error(complaint)
      },
      async path(path) {
        opened.push(path)
        return mayStartPrograms ? openPath(path) : ''
      },
      reveal(path) {
        opened.push(path)
        if (!mayStartPrograms) return
        void revealPath(path).then(
          (complaint) => complaint && notices.show({ title: textIn(language(), TEXTS.place), body: path }),
        )
      },
    },
    clipboard: {
      async writeText(text) {
        clipboardText = text
        if (browser.isAttached()) await browser.run({ kind: 'write-text', text })
      },
      async readText() {
        if (!browser.isAttached()) return clipboardText
        // If the browser doesn't let Ombrel read the clipboard, the last text that was copied in Ombrel's own windows is used.
        return (await browser.run({ kind: 'read-text' }).catch(() => null)) ?? clipboardText
      },
      // The browser's clipboard needn't change, since `paste` below uses `clipboardText`.
      async lendText(text) {
        const before = clipboardText
        clipboardText = text
        return async () => {
          if (clipboardText === text) clipboardText = before
        }
      },
      async read() {
        if (!browser.isAttached()) return { text: clipboardText, image: null }
        const text = await browser.run({ kind: 'read-text', mayAsk: true })
        const image = text?.trim() ? null : await browser.run({ kind: 'read-image' })
        return { text: text ?? '', image: image === null ? null : Buffer.from(image, 'base64') }
      },
      async writeImage(png) {
        if (!browser.isAttached()) return
        await browser.run({ kind: 'write-image', png: Buffer.from(png).toString('base64') })
      },
    },
    async paste() {
      const place = await browser.run({ kind: 'paste', text: clipboardText }).catch(() => 'nowhere')
      return place !== 'nowhere'
    },
    copied(text) {
      clipboardText = text
    },
  }
}
