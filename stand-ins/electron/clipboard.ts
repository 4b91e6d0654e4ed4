// The stand-in for Electron's `clipboard`.

import type { Clipboard } from 'electron'
import { check, complete, isText } from './strict.ts'

type Formats = ConstructorParameters<typeof import('electron').ClipboardItem>[0]

export class ClipboardItem {
  private readonly formats: Formats

  /**
   * An item needs at least one format.
   */
  constructor(formats: Formats) {
    check(Object.keys(formats).length > 0, 'ClipboardItem: nothing is in it')
    this.formats = formats
  }

  get types(): string[] {
    return Object.keys(this.formats)
  }

  async getType(type: string): Promise<Blob> {
    // The content may be a promise, so it is awaited before its kind is known. A Blob is returned
    // as it is, and a text is wrapped in a Blob of the requested type.
    const content = await this.formats[type]
    if (content instanceof Blob) return content
    check(isText(content), `ClipboardItem.getType: ${type} is not there`)
    return new Blob([content], { type })
  }
}

/**
 * Each write replaces the whole list, so nothing from an earlier copy remains.
 */
let copied: ClipboardItem[] = []

export const clipboard = complete('clipboard', {
  clear() {
    copied = []
  },
  read: async () => copied as never,
  async readText() {
    // The first item that offers plain text wins, even if later ones offer it too.
    const item = copied.find(({ types }) => types.includes('text/plain'))
    return item ? (await item.getType('text/plain')).text() : ''
  },
  async write(items) {
    check(
      items.every((item) => item instanceof ClipboardItem),
      'clipboard.write: no ClipboardItem',
    )
    copied = items as unknown as ClipboardItem[]
  },
  async writeText(text) {
    check(isText(text), `clipboard.writeText: ${text}`)
    copied = [new ClipboardItem({ 'text/plain': text })]
  },
} satisfies Partial<Clipboard>)
