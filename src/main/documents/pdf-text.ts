// Loaded with the first PDF only: the reader is larger than all the rest.

import { extractText, getDocumentProxy } from 'unpdf'

/** In reading order. The bytes are of no use afterwards. */
export async function pdfText(bytes: Uint8Array): Promise<{ text: string; pages: number }> {
  // It would print what it finds odd in a file.
  const document = await getDocumentProxy(bytes, { verbosity: 0 })
  const { text, totalPages } = await extractText(document, { mergePages: true })
  // PDFs often hold ⽉ (a radical) where 月 is meant: they look alike, but no search would find one by the other.
  return {
    text: text.replace(/[\u2e80-\u2fdf]/g, (sign) => sign.normalize('NFKC')).trim(),
    pages: totalPages,
  }
}
