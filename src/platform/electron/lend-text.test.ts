import { afterAll, expect, test, vi } from 'vitest'
import { startMac } from '../../../stand-ins/electron/mac.ts'

const mac = await startMac()
Object.assign(process.env, mac.environment)
vi.mock('electron', async () => (await import('../../../stand-ins/electron/module.ts'))['module.exports'])
afterAll(() => mac.close())

const { ClipboardItem, clipboard } = await import('electron')
const { lendText } = await import('./lend-text.ts')

type Formats = Record<string, string | Promise<string>>

const copy = (items: Formats[]) => clipboard.write(items.map((formats) => new ClipboardItem(formats)))

/** What is on the clipboard, as texts. */
async function copied(): Promise<Record<string, string>[]> {
  const texts = (await clipboard.read()).map(async (item) => {
    const formats = item.types.map(async (type) => [type, await ((await item.getType(type)) as Blob).text()])
    return Object.fromEntries(await Promise.all(formats))
  })
  return Promise.all(texts)
}

const ownerIsGone = Promise.reject<string>(new Error('Its owner is gone'))
ownerIsGone.catch(() => {})
const hangs = new Promise<string>(() => {})

test.each<[string, Formats[], Formats[]?]>([
  ['nothing', []],
  [
    'copied files',
    [{ 'text/plain': 'a.pdf', 'text/uri-list': 'file:///a.pdf' }, { 'text/uri-list': 'file:///b' }],
  ],
  ['a picture', [{ 'image/png': 'bytes' }]],
  [
    'a format that never comes',
    [{ 'text/html': '<b>a</b>', 'image/tiff': ownerIsGone, 'application/pdf': hangs }],
    [{ 'text/html': '<b>a</b>' }],
  ],
])(
  'after the paste, the clipboard has its earlier content again: %s',
  async (_, before, expected = before) => {
    await copy(before)
    const giveBack = await lendText('dictated')
    expect(await copied()).toEqual([{ 'text/plain': 'dictated' }])
    await giveBack()
    expect(await copied()).toEqual(expected)
  },
)

test('what the user has copied meanwhile stays on the clipboard', async () => {
  const giveBack = await lendText('dictated')
  await clipboard.writeText('new')
  await giveBack()
  expect(await clipboard.readText()).toBe('new')
})
