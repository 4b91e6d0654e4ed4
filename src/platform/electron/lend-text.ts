import { setTimeout as wait } from 'node:timers/promises'
import { ClipboardItem, clipboard } from 'electron'

type Formats = ConstructorParameters<typeof ClipboardItem>[0]

/** Somebody waits for the text that takes the place of what was copied. */
const READING_MS = 500

/** See `clipboard.lendText` of the desktop. */
export async function lendText(text: string): Promise<() => Promise<void>> {
  const before = await copiedItems()
  await clipboard.writeText(text)
  return async () => {
    if ((await clipboard.readText()) !== text) return
    if (before.length > 0) await clipboard.write(before.map((formats) => new ClipboardItem(formats)))
    else clipboard.clear()
  }
}

/** What was copied is read at once: once something else is copied, it is gone. */
async function copiedItems(): Promise<Formats[]> {
  const items = await Promise.all((await clipboard.read()).map(formatsOf))
  return items.filter((formats) => Object.keys(formats).length > 0)
}

async function formatsOf(item: ClipboardItem): Promise<Formats> {
  const formats: Formats = {}
  const reading = item.types.map(async (type) => {
    formats[type] = await item.getType(type)
  })
  // A format that its owner only promised may not come, or hang with its owner; the others still do.
  await Promise.race([Promise.allSettled(reading), wait(READING_MS)])
  return { ...formats }
}
