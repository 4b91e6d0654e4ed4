// Node loads `promises` when it is first used, while an import of "node:fs/promises" would delay the first window.
import { isUtf8 } from 'node:buffer'
import { existsSync, promises, readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { parsedJson } from '../../shared/untrusted.ts'
import { ErrorForUser } from './error-for-user.ts'

/** Reads a text file without the byte order mark that some editors put at its start, which no JSON may begin with. */
export function readTextFile(path: string): string {
  const text = readFileSync(path, 'utf8')
  // Some Windows editors write UTF-16. Its byte order mark looks like this when it is read as UTF-8.
  return text.startsWith('\ufffd\ufffd') ? decodeText(readFileSync(path)) : text.replace(/^\ufeff/, '')
}

/**
 * Reads a text that will be changed and written back. Throws when it isn't UTF-8, since letters that can't be read
 * would be lost.
 */
export function readToChange(path: string): string {
  const bytes = readFileSync(path)
  if (isUtf8(bytes)) return bytes.toString('utf8')
  const name = basename(path)
  throw new ErrorForUser({
    en: `“${name}” was saved by a program that stores letters in an older way, and would lose some here. Save it as UTF-8 there, then try again.`,
    zh: `「${name}」用的是较旧的文字编码，在这里修改会丢字。请先在原来的程序里存成 UTF-8，然后再试。`,
  })
}

/**
 * Reads only the beginning of a text file, which may have any size. A last character that is cut in two reads as a
 * broken one.
 */
export async function readTextStart(path: string, bytes: number): Promise<string> {
  return decodeText(await readStart(path, bytes))
}

export async function readStart(path: string, bytes: number): Promise<Buffer> {
  const file = await promises.open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(bytes), 0, bytes, 0)
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

/** Decodes UTF-8, or UTF-16 with a byte order mark. The mark itself is left out. */
function decodeText(bytes: Buffer): string {
  return new TextDecoder(markedEncoding(bytes)).decode(bytes)
}

/**
 * Returns the kind of UTF-16 that a byte order mark names, and undefined for everything else, which is read as UTF-8.
 */
export function markedEncoding(bytes: Buffer): string | undefined {
  return { fffe: 'utf-16le', feff: 'utf-16be' }[bytes.toString('hex', 0, 2)]
}

/** Returns an empty text when the file is missing or can't be read. */
export function readText(path: string): string {
  // Most files that are asked for don't exist, and looking first is much cheaper than a failed read.
  if (!existsSync(path)) return ''
  try {
    return readTextFile(path)
  } catch {
    return ''
  }
}

/** Returns null when the file is missing, can't be read or contains no JSON. */
export function readJson(path: string): unknown {
  return parsedJson(readText(path)) ?? null
}
