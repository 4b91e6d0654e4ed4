// Ways out of the desk: links, files in other programs, and the clipboard.

import type { Desktop } from '../desktop.ts'
import type { Notices } from './notices.ts'
import type { Browser } from './server/browser.ts'
import { openAddress, openPath, revealPath } from './system-opener.ts'

export interface Outside {
  readonly open: Desktop['open']
  readonly clipboard: Desktop['clipboard']
  /** Links, files and folders that the core has opened, in order. */
  readonly opened: string[]
  /** Pastes for another program. False when nothing that takes text has the focus. */
  paste(): Promise<boolean>
  /** The person copied a text in one of the windows. */
  copied(text: string): void
}

interface Means {
  browser: Browser
  notices: Notices
  /** Somebody is there, or may come, who sees what opens. */
  isServed(): boolean
  mayStartPrograms: boolean
}

export function createOutside({ browser, notices, isServed, mayStartPrograms }: Means): Outside {
  const opened: string[] = []
  let clipboardText = ''

  async function openInBrowser(url: string): Promise<void> {
    const answer = browser.isAttached() && (await browser.run({ kind: 'open-link', url }).catch(() => null))
    // Browsers open a tab only right after a click, and the page may be loaded anew just now: the person clicks this.
    if (answer !== 'open') notices.show({ title: 'Ombrel has a page for you', body: url, link: url })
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
          (complaint) => complaint && notices.show({ title: 'It lies here', body: path }),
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
        // A browser that keeps its clipboard to itself leaves what was copied in Ombrel's own windows.
        return (await browser.run({ kind: 'read-text' }).catch(() => null)) ?? clipboardText
      },
      // The browser's own clipboard is left alone: what is pasted on the desk comes from here.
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
