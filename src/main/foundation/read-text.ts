import { isUtf8 } from 'node:buffer'
import { existsSync, readFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { basename } from 'node:path'
import { parsedJson } from '../../shared/untrusted.ts'

/** Without the mark that some editors put in front: it belongs to no word, and no JSON begins with it. */
export function readTextFile(path: string): string {
  const text = readFileSync(path, 'utf8')
  // Windows editors also write UTF-16, whose mark reads as two broken letters.
  return text.startsWith('\ufffd\ufffd') ? decodeText(readFileSync(path)) : text.replace(/^\ufeff/, '')
}

/** For who writes the text again: letters that can't be read now would be lost with that. */
export function readToChange(path: string): string {
  const bytes = readFileSync(path)
  if (isUtf8(bytes)) return bytes.toString('utf8')
  throw new Error(
    `“${basename(path)}” was saved by a program that stores letters in an older way, and would lose some here. Save it as UTF-8 there, then try again.`,
  )
}

/** For files of any size. A character that is cut in two ends it with a broken one. */
export async function readTextStart(path: string, bytes: number): Promise<string> {
  return decodeText(await readStart(path, bytes))
}

export async function readStart(path: string, bytes: number): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(bytes), 0, bytes, 0)
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

/** Reads the mark that may stand in front, and leaves it out. */
function decodeText(bytes: Buffer): string {
  return new TextDecoder(markedEncoding(bytes)).decode(bytes)
}

/** Only UTF-16 needs its mark to be read. */
export function markedEncoding(bytes: Buffer): string | undefined {
  return { fffe: 'utf-16le', feff: 'utf-16be' }[bytes.toString('hex', 0, 2)]
}

/** Empty when the file is missing or can't be read. */
export function readText(path: string): string {
  // Many files are rare, and looking first is much cheaper than a failed read.
  if (!existsSync(path)) return ''
  try {
    return readTextFile(path)
  } catch {
    return ''
  }
}

/** Null when the file is missing, can't be read or holds no JSON. */
export function readJson(path: string): unknown {
  return parsedJson(readText(path)) ?? null
}
