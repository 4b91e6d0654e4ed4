// Gets the text out of PDF files. This module is imported only for a PDF, since the library that it uses is large.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { extractText, getDocumentProxy } from 'unpdf'
import { withoutRadicals } from './radicals.ts'

/**
 * Tables that are needed for Chinese and Japanese PDFs without embedded fonts. A build has them beside the script.
 * Otherwise the library finds them by itself.
 */
const CHARACTER_MAPS = join(import.meta.dirname, 'cmaps')

/**
 * Returns the text in reading order. The library takes over the memory of `bytes`, so the caller can't use them
 * afterwards.
 */
export async function pdfText(bytes: Uint8Array): Promise<{ text: string; pages: number }> {
  const tables = existsSync(CHARACTER_MAPS) && { cMapUrl: `${CHARACTER_MAPS}/` }
  // `verbosity: 0` keeps the library from printing warnings about unusual files.
  const document = await getDocumentProxy(bytes, { verbosity: 0, ...tables })
  const { text, totalPages } = await extractText(document, { mergePages: true })
  return { text: withoutRadicals(text).trim(), pages: totalPages }
}
