// Makes a knowledge page from a file or a text. The page contains the full text, and its pictures and the original file
// are stored beside it.

import { existsSync, readdirSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { IngestArgs, IngestPhase, IngestResult } from '../../shared/contract/wiki.ts'
import type { CaptureVia } from '../../shared/knowledge/capture-vias.ts'
import { fieldIn, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { DOC_SECTION } from '../../shared/knowledge/page-place.ts'
import { excerpt, inOneLine } from '../../shared/text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { freeName } from '../foundation/file-name.ts'
import { givingWay } from '../foundation/give-way.ts'
import { foldersIn, sizeOf } from '../foundation/read-folder.ts'
import { readText } from '../foundation/read-text.ts'
import { lastingWork } from '../foundation/running-work.ts'
import { pagesChanged } from '../knowledge/pages.ts'
import { assertWikiName, resolveWikiPath, slugify } from '../knowledge/wikis.ts'
import { type Chat, distill, firstLine } from './distill.ts'
import {
  captureVia,
  documentPage,
  isNote,
  isPageWithText,
  storedForms,
  withoutCopyTime,
} from './document-page.ts'
import { type ExtractedSource, extractSource } from './extract-text.ts'
import { deleteFiles, saveImages, saveOriginalFile } from './page-assets.ts'

export interface IngestOptions {
  /** The model that writes the title, the tags and the summary. Without it, the page gets only a title. */
  chat?: Chat
  /** The user has written the title of the text, so the one of the model is not used. */
  isTitleTyped?: boolean
  /** A text that is already in Knowledge is refused even if it comes with pictures this time. */
  refusesCopies?: boolean
  /** The text may repeat what is in the user's mail. */
  quotesMail?: boolean
  /** Somebody else may have written the text. */
  quotesOthers?: boolean
  /** How the text has come into Knowledge, unless a note at its end says so. */
  via?: CaptureVia
  /** The text is a page of its own, as the user wants it, and not a document of which the page tells. */
  isWholePage?: boolean
  onPhase?: (phase: IngestPhase) => void
  /**
   * Asks the user which text is right if the encoding of a file is uncertain. Without it, the likeliest text is used.
   */
  chooseDecoding?: (file: string, texts: string[]) => Promise<string>
}

const INGEST_TEXT_CAP = 200_000
const TRUNCATED =
  '\n\n[Truncated: the original document was longer — only the first 200,000 characters were kept.]'

/** The texts that are being added at this moment, with their titles. */
const textsBeingAdded = new Map<string, string>()
/** The paths of pages that are being written. Another page must not take the same one meanwhile. */
const pagesBeingWritten = new Set<string>()

/**
 * Makes a new page. If that fails, throws a sentence for the user and leaves no files behind. A text that is already in
 * Knowledge is refused with `AlreadyInKnowledge`.
 */
export function ingestDocument(args: IngestArgs, options: IngestOptions = {}): Promise<IngestResult> {
  return lastingWork('document', () => ingest(args, options))
}

async function ingest(args: IngestArgs, options: IngestOptions): Promise<IngestResult> {
  const { source, wiki, attachments = [] } = args
  assertWikiName(wiki)
  options.onPhase?.('extracting')
  const extracted = await withChosenText(await extractSource(source), options)
  const text = shortened(extracted.text)
  // With other pictures, the same text can be something new.
  if (attachments.length > 0 && !options.refusesCopies) return addPage(args, { ...extracted, text }, options)

  const words = withoutCopyTime(text)
  if (textsBeingAdded.has(words)) throw new AlreadyInKnowledge(textsBeingAdded.get(words)!)
  textsBeingAdded.set(words, extracted.titleHint ?? firstLine(text))
  try {
    const copied = await titleOfPageWith(storedForms({ ...extracted, text }, captureVia(source)))
    if (copied) throw new AlreadyInKnowledge(copied)
    return await addPage(args, { ...extracted, text }, options)
  } finally {
    textsBeingAdded.delete(words)
  }
}

async function withChosenText(
  { otherTexts, ...extracted }: ExtractedSource,
  { chooseDecoding }: IngestOptions,
): Promise<ExtractedSource> {
  if (!otherTexts || !chooseDecoding) return { ...extracted, otherTexts }
  return { ...extracted, text: await chooseDecoding(extracted.sourceLabel, [extracted.text, ...otherTexts]) }
}

function shortened(text: string): string {
  // A text may contain half of a character that consists of two units, which can't be stored as UTF-8.
  const start = excerpt(text, 0, INGEST_TEXT_CAP).toWellFormed()
  return text.length > INGEST_TEXT_CAP ? start + TRUNCATED : start
}

export class AlreadyInKnowledge extends ErrorForUser {
  constructor(title: string) {
    super({
      en: `This looks identical to “${title}” already in Knowledge — not added.`,
      zh: `知识库里的「${title}」和它内容相同，没有重复添加。`,
    })
  }
}

/** A page contains at most this much besides the full text. Larger files can't be a page with the same text. */
const MOST_DETAILS_BYTES = 64 * 1024

/** Looks in all wikis for a page with exactly this text, in any of its forms. Returns its title, or null. */
async function titleOfPageWith(forms: ReturnType<typeof storedForms>): Promise<string | null> {
  const lengths = forms.map(({ text }) => Buffer.byteLength(text))
  const [least, most] = [Math.min(...lengths), Math.max(...lengths)]
  const giveWay = givingWay()
  for (const wiki of foldersIn(dataPath('wiki'))) {
    const folder = dataPath('wiki', wiki, DOC_SECTION)
    if (!existsSync(folder)) continue
    for (const name of readdirSync(folder)) {
      await giveWay()
      const size = name.endsWith('.md') ? sizeOf(join(folder, name)) : 0
      if (size <= least || size > most + MOST_DETAILS_BYTES) continue
      const page = readText(join(folder, name))
      if (forms.some((form) => isPageWithText(form, page)))
        return fieldIn(splitFrontmatter(page).front, 'title') || name
    }
  }
  return null
}

async function addPage(
  { source, wiki, attachments = [] }: IngestArgs,
  extracted: ExtractedSource,
  {
    chat,
    isTitleTyped,
    quotesMail,
    quotesOthers,
    isWholePage,
    via = captureVia(source),
    onPhase,
  }: IngestOptions,
): Promise<IngestResult> {
  onPhase?.('distilling')
  const { front, body } = splitFrontmatter(extracted.text)
  const distilled = await distill(body.trim() || extracted.text, extracted.titleHint, chat)
  // Other notes link to a note by its title, or by the name of its file.
  const given = isNote(extracted, via) ? inOneLine(fieldIn(front, 'title')) || extracted.titleHint : null
  const typed = isTitleTyped && source.kind === 'text' && extracted.titleHint
  const title =
    given || typed || withDateOf(extracted.titleHint ?? firstLine(extracted.text), distilled.title)

  onPhase?.('writing')
  const pathOf = (name: string) => resolveWikiPath(wiki, `${DOC_SECTION}/${name}.md`)
  const name = freeName(
    slugify(title),
    (one) => pagesBeingWritten.has(pathOf(one)) || existsSync(pathOf(one)),
  )
  const path = pathOf(name)
  const folder = dirname(path)
  const saved: { rel: string }[] = []
  pagesBeingWritten.add(path)
  try {
    const images = await saveImages(folder, name, attachments)
    saved.push(...images)
    const original = source.kind === 'file' ? await saveOriginalFile(folder, name, source.path) : null
    if (original) saved.push(original)
    writeFileAtomicSync(
      path,
      documentPage({
        ...extracted,
        ...distilled,
        title,
        via,
        images,
        original,
        quotesMail,
        quotesOthers,
        isWholePage,
      }),
    )
  } catch (error) {
    await deleteFiles(folder, saved)
    throw error
  } finally {
    pagesBeingWritten.delete(path)
  }
  pagesChanged.emit()
  const mtime = Math.round(statSync(path).mtimeMs)
  return { wiki, section: DOC_SECTION, relPath: `${DOC_SECTION}/${name}.md`, title, mtime }
}

const DATE = /\d{4}-\d{2}-\d{2}/

/** Adds the date at the end of the source's title, as a weekly report has it. Language models often leave it out. */
function withDateOf(sourceTitle: string, title: string): string {
  const date = /\d{4}-\d{2}-\d{2}$/.exec(sourceTitle.trimEnd())?.[0]
  return date && !DATE.test(title) ? `${title} ${date}` : title
}
