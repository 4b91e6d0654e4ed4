// A file or a text becomes a page of a wiki, with all that it says, its pictures and the file itself.

import { existsSync, readdirSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { IngestArgs, IngestPhase, IngestResult } from '../../shared/contract/knowledge.ts'
import { DOC_SECTION } from '../../shared/knowledge/page-place.ts'
import { excerpt } from '../../shared/text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { givingWay } from '../foundation/give-way.ts'
import { lastingWork } from '../foundation/lasting-work.ts'
import { foldersIn, sizeOf } from '../foundation/read-folder.ts'
import { readText } from '../foundation/read-text.ts'
import { pagesChanged } from '../knowledge/pages.ts'
import { assertWikiName, resolveWikiPath, slugify } from '../knowledge/wikis.ts'
import { type Chat, distill, firstLine } from './distill.ts'
import { captureVia, documentPage, isPageOf, withoutCopyTime } from './document-page.ts'
import { type ExtractedSource, extractSource } from './extract-text.ts'
import { forgetFiles, freeName, keepOriginalFile, writeIngestAssets } from './kept-files.ts'

export interface IngestOptions {
  /** The model that gives the page its title, tags and summary; without one, the page has a title alone. */
  chat?: Chat
  /** The title of a text was written by the user, and no model knows a better one. */
  isTitleTyped?: boolean
  /** Also of a page with pictures, which may differ else. */
  refusesCopies?: boolean
  onPhase?: (phase: IngestPhase) => void
  /** Asks the user which text a file holds, where that can't be told; without it, the likeliest counts. */
  chooseReading?: (file: string, readings: string[]) => Promise<string>
}

const INGEST_TEXT_CAP = 200_000
const TRUNCATED =
  '\n\n[Truncated: the original document was longer — only the first 200,000 characters were kept.]'

/** What is becoming a page at this moment: texts with the names of their sources, and the names of pages. */
const textsUnderWay = new Map<string, string>()
const pagesUnderWay = new Set<string>()

/** Makes a new page and changes no other. Throws a sentence for the user, and leaves nothing behind then. */
export function ingestDocument(args: IngestArgs, options: IngestOptions = {}): Promise<IngestResult> {
  return lastingWork('document', () => ingest(args, options))
}

async function ingest(args: IngestArgs, options: IngestOptions): Promise<IngestResult> {
  const { source, wiki, attachments = [] } = args
  assertWikiName(wiki)
  options.onPhase?.('extracting')
  const extracted = await chosenReading(await extractSource(source), options)
  const text = capped(extracted.text)
  // The same words under another picture are no copy.
  if (attachments.length > 0 && !options.refusesCopies) return addPage(args, { ...extracted, text }, options)

  const words = withoutCopyTime(text)
  if (textsUnderWay.has(words)) throw new AlreadyInKnowledge(textsUnderWay.get(words)!)
  textsUnderWay.set(words, extracted.titleHint ?? firstLine(text))
  try {
    const copied = await titleOfPageWith(words)
    if (copied) throw new AlreadyInKnowledge(copied)
    return await addPage(args, { ...extracted, text }, options)
  } finally {
    textsUnderWay.delete(words)
  }
}

async function chosenReading(
  { others, ...extracted }: ExtractedSource,
  { chooseReading }: IngestOptions,
): Promise<ExtractedSource> {
  if (!others || !chooseReading) return { ...extracted, others }
  return { ...extracted, text: await chooseReading(extracted.sourceLabel, [extracted.text, ...others]) }
}

function capped(text: string): string {
  // Half of a character could not be stored.
  const kept = excerpt(text, 0, INGEST_TEXT_CAP).toWellFormed()
  return text.length > INGEST_TEXT_CAP ? kept + TRUNCATED : kept
}

export class AlreadyInKnowledge extends Error {
  constructor(title: string) {
    super(`This looks identical to “${title}” already in Knowledge — not added.`)
  }
}

/** More than a page says about a document besides its text. */
const ABOUT_BYTES = 64 * 1024

/** The title of the page, in whichever wiki, that holds exactly this text; null when there is none. */
async function titleOfPageWith(text: string): Promise<string | null> {
  const bytes = Buffer.byteLength(text)
  const giveWay = givingWay()
  for (const wiki of foldersIn(dataPath('wiki'))) {
    const folder = dataPath('wiki', wiki, DOC_SECTION)
    if (!existsSync(folder)) continue
    for (const name of readdirSync(folder)) {
      await giveWay()
      const size = name.endsWith('.md') ? sizeOf(join(folder, name)) : 0
      if (size <= bytes || size > bytes + ABOUT_BYTES) continue
      const page = readText(join(folder, name))
      if (isPageOf(text, page)) return /^# (.+)$/m.exec(page)?.[1] ?? name
    }
  }
  return null
}

async function addPage(
  { source, wiki, attachments = [] }: IngestArgs,
  extracted: ExtractedSource,
  { chat, isTitleTyped, onPhase }: IngestOptions,
): Promise<IngestResult> {
  onPhase?.('distilling')
  const distilled = await distill(extracted.text, extracted.titleHint, chat)
  const typed = isTitleTyped && source.kind === 'text' && extracted.titleHint
  const title = typed || withDateOf(extracted.titleHint ?? firstLine(extracted.text), distilled.title)

  onPhase?.('writing')
  const pathOf = (name: string) => resolveWikiPath(wiki, `${DOC_SECTION}/${name}.md`)
  const name = freeName(slugify(title), (one) => pagesUnderWay.has(pathOf(one)) || existsSync(pathOf(one)))
  const path = pathOf(name)
  const folder = dirname(path)
  const kept: { rel: string }[] = []
  pagesUnderWay.add(path)
  try {
    const images = await writeIngestAssets(folder, name, attachments)
    kept.push(...images)
    const original = source.kind === 'file' ? await keepOriginalFile(folder, name, source.path) : null
    if (original) kept.push(original)
    const via = captureVia(source)
    writeFileAtomicSync(path, documentPage({ ...extracted, ...distilled, title, via, images, original }))
  } catch (error) {
    await forgetFiles(folder, kept)
    throw error
  } finally {
    pagesUnderWay.delete(path)
  }
  pagesChanged.emit()
  const mtime = Math.round(statSync(path).mtimeMs)
  return { wiki, section: DOC_SECTION, relPath: `${DOC_SECTION}/${name}.md`, title, mtime }
}

const DATE = /\d{4}-\d{2}-\d{2}/

/** A weekly report needs its date in the title, which models like to leave out. */
function withDateOf(sourceTitle: string, title: string): string {
  const date = /\d{4}-\d{2}-\d{2}$/.exec(sourceTitle.trimEnd())?.[0]
  return date && !DATE.test(title) ? `${title} ${date}` : title
}
