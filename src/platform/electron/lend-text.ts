import { ClipboardItem, clipboard } from 'electron'
import { inTime } from '../../shared/in-time.ts'

type Formats = ConstructorParameters<typeof ClipboardItem>[0]

/** The user is waiting for the paste, so reading the old content must not take longer. */
const READING_MS = 500

/**
 * Copies a text for a short time. Returns a function that puts back what was on the clipboard before, unless something
 * else has been copied since.
 */
export async function lendText(text: string): Promise<() => Promise<void>> {
  const before = await copiedItems()
  await clipboard.writeText(text)
  return async () => {
    if ((await clipboard.readText()) !== text) return
    if (before.length > 0) await clipboard.write(before.map((formats) => new ClipboardItem(formats)))
    else clipboard.clear()
  }
}

/** Everything on the clipboard, in all formats. It has to be read before something else is copied. */
async function copiedItems(): Promise<Formats[]> {
  const items = await Promise.all((await clipboard.read()).map(formatsOf))
  return items.filter((formats) => Object.keys(formats).length > 0)
}

async function formatsOf(item: ClipboardItem): Promise<Formats> {
  const formats: Formats = {}
  const reading = item.types.map(async (type) => {
    formats[type] = await item.getType(type)
  })
  // Programs may offer a format without delivering it, or hang. Then the other formats are still restored.
  await inTime(READING_MS, Promise.allSettled(reading))
  return { ...formats }
}
