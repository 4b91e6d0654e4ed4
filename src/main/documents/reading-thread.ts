// The thread in which one document is read. It may be made to take long or fill the memory, and the core has a meeting to
// record meanwhile.

import { parentPort, workerData } from 'node:worker_threads'
import { errMsg } from '../../shared/text.ts'
import { extractHtmlText } from './formats/bundled-page.ts'
import { decodeWebPage, readingsOf } from './formats/foreign-text.ts'
import { extractDocxText, extractPptxText } from './formats/office-text.ts'
import { extractXlsxText } from './formats/workbook-text.ts'

export interface Reading {
  text: string
  /** Of a web page; empty when it has none. */
  title?: string
  /** The web page unpacks itself in a browser. */
  isBundled?: boolean
  /** What the text may be else, where that can't be told for sure. */
  others?: string[]
  /** Of a PDF. */
  pages?: number
}

/** "reading" comes as long as the reader gets on, such as from one page of a PDF to the next. */
export type ReadingReply =
  'reading' | { ok: true; reading: Reading } | { ok: false; error: string; name: string }
const TELL_MS = 10_000

const READERS = {
  text(file: Buffer): Reading {
    const [text = '', ...others] = readingsOf(file)
    return { text, others }
  },
  docx: (file: Buffer): Reading => ({ text: extractDocxText(file) }),
  pptx: (file: Buffer): Reading => ({ text: extractPptxText(file) }),
  xlsx: (file: Buffer): Reading => ({ text: extractXlsxText(file) }),
  html: (file: Buffer): Reading => extractHtmlText(decodeWebPage(file)),
  async pdf(file: Buffer): Promise<Reading> {
    // Larger than all the rest.
    const { pdfText } = await import('./formats/pdf-text.ts')
    return pdfText(new Uint8Array(file.buffer))
  },
}

export interface ReadingOrder {
  format: keyof typeof READERS
  bytes: Uint8Array<ArrayBuffer>
}

async function read({ format, bytes }: ReadingOrder): Promise<ReadingReply> {
  try {
    return { ok: true, reading: await READERS[format](Buffer.from(bytes.buffer)) }
  } catch (error) {
    return { ok: false, error: errMsg(error), name: (error as Error).name }
  }
}

// A reader that waits for what never comes gets on no more: without this timer the thread then ends.
setInterval(() => parentPort?.postMessage('reading' satisfies ReadingReply), TELL_MS).unref()
void read(workerData).then((reply) => parentPort!.postMessage(reply))
