// Gets the text out of the files that the user adds. The converter of the local service keeps headings and tables, so
// it is tried first. If it can't read a file or is not available, Ombrel reads the file itself.

import { readFile, stat } from 'node:fs/promises'
import { basename, extname, isAbsolute } from 'node:path'
import type { IngestSource } from '../../shared/contract/knowledge.ts'
import { DOC_FORMATS_LABEL, formatOf, isTextDoc } from '../../shared/documents.ts'
import { errMsg } from '../../shared/text.ts'
import { text, trimmed } from '../../shared/untrusted.ts'
import { readStart } from '../foundation/read-text.ts'
import { callSkill } from '../service/skills.ts'
import { textutilToText } from './formats/older-formats.ts'
import { plainText } from './formats/plain-text.ts'
import { IS_SOMETHING_ELSE, TOO_LARGE_TO_READ } from './formats/zip-entries.ts'
import { readInThread } from './read-in-thread.ts'
import type { DocumentContent } from './reading-thread.ts'

export interface ExtractedSource {
  text: string
  /** The name of the file. */
  sourceLabel: string
  titleHint?: string
  converter?: 'markitdown'
  /** What the text could also be, if the encoding of the file is uncertain. */
  otherTexts?: string[]
}

const MARKITDOWN_TIMEOUT_MS = 180_000
const EMPTY_FILE = 'The file is empty — nothing to ingest.'

/** Returns the text of a file, or a text that the user has typed. Throws a sentence for the user if there is none. */
export async function extractSource(source: IngestSource): Promise<ExtractedSource> {
  if (source.kind === 'file') return extractFile(source.path)
  const written = source.text.trim()
  if (!written) throw new Error('Nothing to ingest — the text is empty.')
  return { text: written, sourceLabel: 'manual input', titleHint: source.title?.trim() || undefined }
}

async function extractFile(path: string): Promise<ExtractedSource> {
  await assertReadable(path)
  if ((await stat(path)).size === 0) throw new Error(EMPTY_FILE)
  // Macs store a letter with an accent as two characters. Everywhere else in Ombrel it is one.
  const name = basename(path).normalize('NFC')
  const format = formatOf(name)
  const extracted = { sourceLabel: name, titleHint: basename(name, extname(name)) }

  if (format?.reader === 'text') return { ...extracted, ...(await readTextFile(path, name)) }

  const page = format?.reader === 'html' ? await readWebPage(path) : null
  // The converter can't read a page that unpacks itself in the browser: it would only see the script that does that.
  if (!page?.isBundled && format?.isConverted) {
    const converted = await convertViaMarkitdown(path)
    if (converted) {
      const titleHint = converted.title || extracted.titleHint
      return { ...extracted, titleHint, text: converted.markdown, converter: 'markitdown' }
    }
  }
  if (page) {
    if (!page.text) throw new Error('No text could be extracted from this web page.')
    return { ...extracted, titleHint: page.title || extracted.titleHint, text: page.text }
  }
  switch (format?.reader) {
    case 'pdf':
      return { ...extracted, text: await readPdf(path) }
    case 'docx':
    case 'pptx':
    case 'xlsx':
      return { ...extracted, text: await readDocument(path, format.called, format.reader) }
    case 'system':
      return { ...extracted, text: await readDocument(path, format.called) }
    case 'none':
      throw new Error(
        `Couldn't read “${name}” — check that Ombrel's background service is running, or save it as a PDF and add that.`,
      )
    default:
      throw new Error(
        `Unsupported file type "${extname(name).toLowerCase() || name}" — try ${DOC_FORMATS_LABEL}`,
      )
  }
}

/** Larger files could fill the memory. */
const FILE_MAX_BYTES = 256 * 2 ** 20

/**
 * Throws a sentence for the user if the path isn't that of a file that can be read. Such paths come from a window, and
 * could lead to a folder or to a device whose content never ends.
 */
export async function assertReadable(path: string): Promise<void> {
  if (!path || !isAbsolute(path)) throw new Error('No file path given.')
  const file = await stat(path)
  if (file.isDirectory()) throw new Error(`“${basename(path)}” is a folder — add the documents in it.`)
  if (!file.isFile()) throw new Error(`“${basename(path)}” is no document.`)
  if (file.size > FILE_MAX_BYTES && !isTextDoc(path)) {
    throw new Error(`Couldn't read “${basename(path)}”: ${TOO_LARGE_TO_READ}`)
  }
}

/** Only the beginning of a text file is read, since a log can have gigabytes. */
const TEXT_BYTES = 2 ** 20

async function readTextFile(
  path: string,
  name: string,
): Promise<Pick<ExtractedSource, 'text' | 'otherTexts'>> {
  const bytes = await readStart(path, TEXT_BYTES)
  const plain = plainText(bytes)
  if (isBinary(plain ?? bytes.toString('latin1'))) {
    throw new Error(`“${name}” holds no text — nothing to ingest.`)
  }
  const { text, otherTexts = [] } = plain === null ? await readInThread('text', bytes) : { text: plain }
  if (!text.trim()) throw new Error(EMPTY_FILE)
  return { text: text.trim(), ...(otherTexts.length > 0 && { otherTexts }) }
}

/** The extension doesn't always tell: TypeScript files and some videos both end in ".ts". */
function isBinary(written: string): boolean {
  const controls = written.match(/[\0-\x08]/g) ?? []
  return controls.length > written.length / 100
}

/** Returns null if the local service has no converter or the converter can't read the file. */
async function convertViaMarkitdown(path: string): Promise<{ markdown: string; title: string } | null> {
  try {
    const { markdown, title, error } = await callSkill(
      'markitdown',
      'convert',
      { path },
      MARKITDOWN_TIMEOUT_MS,
    )
    if (trimmed(markdown)) return { markdown: trimmed(markdown), title: trimmed(title) }
    if (error) console.log('[wiki] markitdown declined:', text(error))
  } catch (error) {
    console.warn(`[wiki] markitdown unavailable, using the built-in extractor: ${errMsg(error)}`)
  }
  return null
}

async function readWebPage(path: string): Promise<DocumentContent> {
  const file = await readFile(path)
  return readInThread('html', file).catch((error) => {
    throw unreadable('web page', path, error)
  })
}

/** A scanned PDF may still contain a few characters, such as page numbers. */
const SCANNED_CHARS = 50

async function readPdf(path: string): Promise<string> {
  const file = await readFile(path)
  const { text, pages } = await readInThread('pdf', file).catch((error) => {
    throw unreadable('PDF', path, error)
  })
  if (text.length >= SCANNED_CHARS || (pages === 0 && text)) return text
  throw new Error(
    pages
      ? "This PDF has no extractable text (scanned image?) — OCR isn't supported yet."
      : 'No text could be extracted from this PDF.',
  )
}

type OfficeFormat = 'docx' | 'pptx' | 'xlsx'

/** Reads an Office document, or has macOS read the file if `office` is missing. */
async function readDocument(path: string, what = 'document', office?: OfficeFormat): Promise<string> {
  const file = office && (await readFile(path))
  try {
    const found = file ? await readOffice(office, file) : await textutilToText(path)
    if (found) return found
  } catch (error) {
    throw unreadable(what, path, error)
  }
  throw new Error(`Couldn't read this ${what}: No text could be extracted from this ${what}.`)
}

/** The first bytes of Office files that have a password, and of all Office files from before 2007. */
const COMPOUND_FILE = Buffer.from('d0cf11e0', 'hex')

async function readOffice(format: OfficeFormat, file: Buffer): Promise<string> {
  if (file.subarray(0, 4).equals(COMPOUND_FILE)) {
    throw new Error('it is protected by a password or in an older format')
  }
  return (await readInThread(format, file)).text
}

/** Why a PDF can't be read, by the name of the error. */
const PDF_REASONS: Record<string, string | undefined> = {
  PasswordException: 'it is protected by a password',
  InvalidPDFException: IS_SOMETHING_ELSE,
}

/** Returns an error that tells the user why a file can't be read, and what they can do. */
function unreadable(what: string, path: string, error: unknown): Error {
  const reason = PDF_REASONS[(error as Error).name] ?? errMsg(error)
  const advice = reason === TOO_LARGE_TO_READ ? '' : ` — open “${basename(path)}” and save it as a new PDF.`
  return new Error(`Couldn't read this ${what}: ${reason.replace(/\.$/, '')}${advice}`, { cause: error })
}
