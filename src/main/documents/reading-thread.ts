// The script of the thread that reads one document. A document can take very long or fill the memory, and somebody may
// even have made it for that purpose. A separate thread keeps it from disturbing the core, which may be recording a
// meeting.

import { parentPort, workerData } from 'node:worker_threads'
import type { InterfaceLanguage } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { extractHtmlText } from './formats/bundled-page.ts'
import { decodeWebPage, likelyRegion, possibleTexts } from './formats/legacy-encodings.ts'
import { extractDocxText, extractPptxText } from './formats/office-text.ts'
import { extractXlsxText } from './formats/workbook-text.ts'

export interface DocumentContent {
  text: string
  /** The title of a web page, or an empty text. */
  title?: string
  /** Whether the web page carries its real content in scripts, which unpack it in the browser. */
  isBundled?: boolean
  /** What the text could also be, if the encoding of the file is uncertain. */
  otherTexts?: string[]
  /** The number of pages of a PDF. */
  pages?: number
}

/** The messages of the thread: "reading" again and again while it makes progress, and at the end the result. */
export type ReadingReply =
  'reading' | { ok: true; content: DocumentContent } | { ok: false; error: string; name: string }
const PROGRESS_MS = 10_000

const READERS = {
  text(file: Buffer, region: string): DocumentContent {
    const [text = '', ...otherTexts] = possibleTexts(file, region)
    return { text, otherTexts }
  },
  docx: (file: Buffer): DocumentContent => ({ text: extractDocxText(file) }),
  pptx: (file: Buffer): DocumentContent => ({ text: extractPptxText(file) }),
  xlsx: (file: Buffer): DocumentContent => ({ text: extractXlsxText(file) }),
  html: (file: Buffer, region: string): DocumentContent => extractHtmlText(decodeWebPage(file, region)),
  async pdf(file: Buffer): Promise<DocumentContent> {
    // Loaded only when needed, since it is larger than everything else in this thread.
    const { pdfText } = await import('./formats/pdf-text.ts')
    return pdfText(new Uint8Array(file.buffer))
  },
}

export interface ReadingTask {
  format: keyof typeof READERS
  bytes: Uint8Array<ArrayBuffer>
  language: InterfaceLanguage
}

async function read({ format, bytes, language }: ReadingTask): Promise<ReadingReply> {
  try {
    return { ok: true, content: await READERS[format](Buffer.from(bytes.buffer), likelyRegion(language)) }
  } catch (error) {
    return { ok: false, error: errMsg(error), name: (error as Error).name }
  }
}

// `unref` lets the thread end when nothing else is left to do, as when a reader waits for something that never comes.
setInterval(() => parentPort?.postMessage('reading' satisfies ReadingReply), PROGRESS_MS).unref()
void read(workerData).then((reply) => parentPort!.postMessage(reply))
