import { beforeEach, expect, test, vi } from 'vitest'

type Formats = Record<string, unknown>

const board = vi.hoisted(() => ({
  items: [] as Formats[],
  put(...items: Formats[]) {
    this.items = items
  },
}))
vi.mock('electron', () => {
  class ClipboardItem {
    formats: Formats
    constructor(formats: Formats) {
      this.formats = formats
    }
    get types() {
      return Object.keys(this.formats)
    }
    async getType(type: string) {
      if (this.formats[type] === 'promised') throw new Error('Its owner is gone')
      if (this.formats[type] === 'hanging') return new Promise(() => {})
      return this.formats[type]
    }
  }
  const clipboard = {
    read: async () => board.items.map((formats) => new ClipboardItem(formats)),
    readText: async () => board.items[0]?.['text/plain'] ?? '',
    write: async (items: ClipboardItem[]) => board.put(...items.map(({ formats }) => formats)),
    writeText: async (text: string) => board.put({ 'text/plain': text }),
    clear: () => board.put(),
  }
  return { clipboard, ClipboardItem }
})

const { lendText } = await import('./lend-text.ts')

beforeEach(() => board.put())

test.each<[string, Formats[], Formats[]?]>([
  ['nothing', []],
  [
    'copied files',
    [{ 'text/plain': 'a.pdf', 'text/uri-list': 'file:///a.pdf' }, { 'text/uri-list': 'file:///b' }],
  ],
  ['a picture', [{ 'image/png': 'bytes' }]],
  [
    'a format that never comes',
    [{ 'text/html': '<b>a</b>', 'image/tiff': 'promised', 'application/pdf': 'hanging' }],
    [{ 'text/html': '<b>a</b>' }],
  ],
])('%s comes back after the paste', async (_, copied, expected = copied) => {
  board.put(...copied)
  const giveBack = await lendText('dictated')
  expect(board.items).toEqual([{ 'text/plain': 'dictated' }])
  await giveBack()
  expect(board.items).toEqual(expected)
})

test('what was copied meanwhile stays', async () => {
  const giveBack = await lendText('dictated')
  board.put({ 'text/plain': 'new' })
  await giveBack()
  expect(board.items).toEqual([{ 'text/plain': 'new' }])
})
