// Loaded with the first PDF only: the reader is larger than all the rest.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { extractText, getDocumentProxy } from 'unpdf'

/**
 * Chinese and Japanese PDFs without fonts of their own number their letters as these tables say. A build has them beside
 * it; elsewhere the reader finds them by itself.
 */
const LETTER_TABLES = join(import.meta.dirname, 'cmaps')

/** In reading order. The bytes are of no use afterwards. */
export async function pdfText(bytes: Uint8Array): Promise<{ text: string; pages: number }> {
  const tables = existsSync(LETTER_TABLES) && { cMapUrl: `${LETTER_TABLES}/` }
  // It would print what it finds odd in a file.
  const document = await getDocumentProxy(bytes, { verbosity: 0, ...tables })
  const { text, totalPages } = await extractText(document, { mergePages: true })
  // PDFs often hold ⽉ (a radical) where 月 is meant: they look alike, but no search would find one by the other.
  return {
    text: text.replace(/[\u2e80-\u2fdf]/g, (sign) => sign.normalize('NFKC')).trim(),
    pages: totalPages,
  }
}
