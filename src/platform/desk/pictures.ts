import type { Desktop } from '../desktop.ts'
import type { Browser } from './server/browser.ts'

/** The first bytes of every PNG file. */
const PNG = '89504e470d0a1a0a'

export function createPictures(browser: Browser): Desktop['pictures'] {
  return {
    // The browser itself asks the user each time.
    mayTake: async () => true,
    async take() {
      const png = await browser.run({ kind: 'take-picture' })
      return png === null ? null : Buffer.from(png, 'base64')
    },
    async scale(picture, maxWidth, type) {
      const bytes = Buffer.from(picture)
      const isPng = bytes.toString('hex', 0, PNG.length / 2) === PNG
      const url = `data:${isPng ? 'image/png' : 'image/jpeg'};base64,${bytes.toString('base64')}`
      if (browser.isAttached()) return browser.run({ kind: 'scale-picture', url, maxWidth, type })
      // Only a browser can scale pictures, and none is connected.
      return isPng ? url : null
    },
  }
}
