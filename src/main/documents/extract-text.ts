// Gets the text out of the files that the user adds. The converter of the local service keeps headings and tables, so
// it is tried first. If it can't read a file or is not available, Ombrel reads the file itself.

import { readFile, stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import type { IngestSource } from '../../shared/contract/wiki.ts'
import { formatOf } from '../../shared/documents.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { errMsg, withoutBlankLines } from '../../shared/text.ts'
import { text, trimmed } from '../../shared/untrusted.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { readStart } from '../foundation/read-text.ts'
import { callSkill } from '../service/skills.ts'
import { textutilToText } from './formats/older-formats.ts'
import { plainText } from './formats/plain-text.ts'
import { withoutRadicals } from './formats/radicals.ts'
import { flawed } from './formats/zip-entries.ts'
import { readInThread } from './read-in-thread.ts'
import type { DocumentContent } from './reading-thread.ts'
import { assertReadable, unreadable } from './unreadable-file.ts'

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
const EMPTY_FILE: Texts = {
  en: 'The file is empty — nothing to ingest.',
  zh: '这个文件是空的，没有可添加的内容。',
}

/** Returns the text of a file, or a text that the user has typed. Throws a sentence for the user if there is none. */
export async function extractSource(source: IngestSource): Promise<ExtractedSource> {
  if (source.kind === 'file') return extractFile(source.path)
  const written = source.text.trim()
  if (!written) {
    throw new ErrorForUser({
      en: 'Nothing to ingest — the text is empty.',
      zh: '文字是空的，没有可添加的内容。',
    })
  }
  return { text: written, sourceLabel: 'manual input', titleHint: source.title?.trim() || undefined }
}

async function extractFile(path: string): Promise<ExtractedSource> {
  await assertReadable(path)
  if ((await stat(path)).size === 0) throw new ErrorForUser(EMPTY_FILE)
  // Macs store a letter with an accent as two characters. Everywhere else in Ombrel it is one.
  const name = basename(path).normalize('NFC')
  const format = formatOf(name)
  const extracted = { sourceLabel: name, titleHint: basename(name, extname(name)) }

  if (!format) {
    throw new ErrorForUser({
      en: `Unsupported file type "${extname(name).toLowerCase() || name}" — PDF, Word, PowerPoint, Excel, EPUB, Outlook messages, notebooks, Markdown, TXT, CSV, HTML and other text files can be ingested.`,
      zh: `不支持「${extname(name).toLowerCase() || name}」文件——可以添加 PDF、Word、PowerPoint、Excel、EPUB、Outlook 邮件、Notebook、Markdown、TXT、CSV、HTML 和其他文本文件。`,
    })
  }
  if (format.reader === 'text') return { ...extracted, ...(await readTextFile(path, name)) }

  const page = format.reader === 'html' ? await readWebPage(path) : null
  // The converter can't read a page that unpacks itself in the browser: it would only see the script that does that.
  if (!page?.isBundled && format.isConverted) {
    const converted = await convertViaMarkitdown(path)
    if (converted) {
      const titleHint = converted.title || extracted.titleHint
      const text = format.reader === 'pdf' ? withoutRadicals(converted.markdown) : converted.markdown
      return { ...extracted, titleHint, text, converter: 'markitdown' }
    }
  }
  switch (format.reader) {
    case 'html':
      if (!page?.text) {
        throw new ErrorForUser({
          en: 'No text could be extracted from this web page.',
          zh: '这个网页里提取不出文字。',
        })
      }
      return { ...extracted, titleHint: page.title || extracted.titleHint, text: page.text }
    case 'pdf':
      return { ...extracted, text: await readPdf(path) }
    case 'docx':
    case 'pptx':
    case 'xlsx':
      return { ...extracted, text: await readDocument(path, format.called, format.reader) }
    case 'system':
      return { ...extracted, text: await readDocument(path, format.called) }
    case 'none':
      throw new ErrorForUser({
        en: `Couldn't read “${name}” — check that Ombrel's background service is running, or save it as a PDF and add that.`,
        zh: `读不出「${name}」——请确认 Ombrel 的后台服务在运行，或者把它存成 PDF 再添加。`,
      })
  }
}

/** Only the beginning of a text file is read, since a log can be gigabytes long. */
const TEXT_BYTES = 2 ** 20

async function readTextFile(
  path: string,
  name: string,
): Promise<Pick<ExtractedSource, 'text' | 'otherTexts'>> {
  const bytes = await readStart(path, TEXT_BYTES)
  const plain = plainText(bytes)
  if (isBinary(plain ?? bytes.toString('latin1'))) {
    throw new ErrorForUser({
      en: `“${name}” holds no text — nothing to ingest.`,
      zh: `「${name}」里没有文字，没有可添加的内容。`,
    })
  }
  const { text, otherTexts = [] } = plain === null ? await readInThread('text', bytes) : { text: plain }
  if (!text.trim()) throw new ErrorForUser(EMPTY_FILE)
  return { text: withoutBlankLines(text), ...(otherTexts.length > 0 && { otherTexts }) }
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
  throw new ErrorForUser(
    pages
      ? {
          en: "This PDF has no extractable text (scanned image?) — OCR isn't supported yet.",
          zh: '这个 PDF 里没有可提取的文字（可能是扫描件）——暂时还不支持文字识别。',
        }
      : { en: 'No text could be extracted from this PDF.', zh: '这个 PDF 里提取不出文字。' },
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
  throw new ErrorForUser({
    en: `Couldn't read this ${what}: No text could be extracted from this ${what}.`,
    zh: `「${basename(path)}」里提取不出文字。`,
  })
}

/** The first bytes of Office files that have a password, and of all Office files from before 2007. */
const COMPOUND_FILE = Buffer.from('d0cf11e0', 'hex')

async function readOffice(format: OfficeFormat, file: Buffer): Promise<string> {
  if (file.subarray(0, 4).equals(COMPOUND_FILE)) {
    throw flawed('protected-or-old')
  }
  return (await readInThread(format, file)).text
}
