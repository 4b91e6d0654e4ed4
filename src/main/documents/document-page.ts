// Writes the Markdown of a knowledge page that is made from a document or a text, and recognises such a page again.

import type { IngestSource } from '../../shared/contract/wiki.ts'
import { formatOf } from '../../shared/documents.ts'
import type { CaptureVia } from '../../shared/knowledge/capture-vias.ts'
import { fieldIn, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { asItem, propertiesIn } from '../../shared/knowledge/front-properties.ts'
import { withoutBlankLines } from '../../shared/text.ts'
import { withProperty } from '../knowledge/edit-front-matter.ts'
import type { DistillResult } from './distill.ts'
import type { ExtractedSource } from './extract-text.ts'
import type { OriginalFile, PageImage } from './page-assets.ts'

export interface DocumentPage extends DistillResult, ExtractedSource {
  via: CaptureVia
  images: PageImage[]
  original: OriginalFile | null
  quotesMail?: boolean
  quotesOthers?: boolean
  /** The page consists of the text alone. */
  isWholePage?: boolean
}

/** Returns the text of the page's file: first what is known about the document, and at the end its full text. */
export function documentPage(page: DocumentPage): string {
  const { front, text } = fullTextOf(page, page.via)
  const own = propertiesIn(front).map(({ key }) => key.toLowerCase())
  const { title, tags, sourceLabel, via, images, original, converter, summary, keyPoints, otherTexts } = page
  const about = [
    ...(summary ? ['## Summary', '', summary, ''] : []),
    ...(keyPoints.length > 0 ? ['## Key points', '', ...keyPoints.map((point) => `- ${point}`), ''] : []),
  ]
  return [
    '---',
    `title: ${JSON.stringify(title)}`,
    ...(own.includes('tags') ? [] : [`tags: [${tags.map(asItem).join(', ')}]`]),
    `source: ${JSON.stringify(sourceLabel)}`,
    `via: ${via}`,
    `ingested: ${new Date().toISOString()}`,
    ...(images.length > 0 ? [`images: [${images.map(({ rel }) => rel).join(', ')}]`] : []),
    ...(original ? [`file: ${JSON.stringify(original.rel)}`] : []),
    ...(converter ? [`converter: ${converter}`] : []),
    ...(page.quotesMail ? ['quotesMail: true'] : []),
    ...(page.quotesOthers ? ['quotesOthers: true'] : []),
    ...(front ? [front] : []),
    '---',
    '',
    `# ${title}`,
    '',
    ...images.map(({ caption, rel }) => `![${caption}](${rel})`),
    ...(images.length > 0 ? [''] : []),
    ...(about.length > 0 ? [...about, '---', ''] : []),
    ...(otherTexts ? [UNSURE, ''] : []),
    ...(page.isWholePage ? [] : [FULL_TEXT, '']),
    ...(original ? [`[${original.name.replace(/[[\]]/g, '')}](${original.rel})`, ''] : []),
    text,
    '',
  ].join('\n')
}

const FULL_TEXT = '## Full text'

/** For a file in an unknown encoding that was added without asking the user which text is right. */
const UNSURE =
  "> Some letters may be wrong here: the file doesn't say how they are stored. Add it in Knowledge yourself to choose how it reads."

interface FullText {
  /** The properties that a note brings along. They become properties of its page. */
  front: string
  text: string
}

/** What the page says about the document itself. Properties of a note with these names get another name. */
const TAKEN = /^(title|source|via|ingested|images|file|converter|quotesMail|quotesOthers)(?=[ \t]*:)/gim

/** Except for the properties of a note, the page has the text as it was given. */
function fullTextOf(source: ExtractedSource, via: CaptureVia): FullText {
  const { text } = source
  const { front, body } = splitFrontmatter(text)
  if (!isNote(source, via) || !front || !body.trim()) return { front: '', text }
  const title = propertiesIn(front, 'title')[0]
  const others = title ? withProperty(front, title.key, null) : front
  return { front: others.replace(TAKEN, 'note-$1'), text: withoutBlankLines(body) }
}

/** Whether the document is a Markdown file, which has a title and properties of its own. */
export function isNote({ sourceLabel }: Pick<ExtractedSource, 'sourceLabel'>, via: CaptureVia): boolean {
  return via === 'file' && formatOf(sourceLabel)?.written === 'markdown'
}

const CLIPBOARD_NOTE = '\n\n---\nSaved from the clipboard on '

/**
 * Removes the note that says when a text was copied. Without it, a text that is saved a second time can be recognised
 * as the same.
 */
export function withoutCopyTime(text: string): string {
  const at = text.lastIndexOf(CLIPBOARD_NOTE)
  const isAtEnd = at >= 0 && !text.includes('\n', at + CLIPBOARD_NOTE.length)
  return isAtEnd ? text.slice(0, at) : text
}

/** The forms in which a page can have the text of a document. Earlier versions left the properties of a note in its text. */
export function storedForms(source: ExtractedSource, via: CaptureVia): FullText[] {
  const forms = [fullTextOf(source, via), { front: '', text: source.text }]
  return forms.map((form) => ({ ...form, text: withoutCopyTime(form.text) }))
}

/** Whether the full text of a stored page is exactly this one, which comes from `storedForms`. */
export function isPageWithText({ front, text: stored }: FullText, page: string): boolean {
  const content = withoutCopyTime(page.replace(/\n$/, ''))
  if (!content.endsWith(`\n\n${stored}`)) return false
  const properties = splitFrontmatter(page).front
  if (front && !properties.endsWith(front)) return false
  const above = content.slice(0, -stored.length - 2).trimEnd()
  if (above.endsWith(FULL_TEXT) || above.endsWith(`\n# ${fieldIn(properties, 'title')}`)) return true
  // Only the link to the original file may stand between the heading and the text. Anything else belongs to a longer
  // text.
  const link = above.slice(above.lastIndexOf('\n') + 1)
  const original = fieldIn(properties, 'file')
  const isLink = original !== '' && link.startsWith('[') && link.endsWith(`](${original})`)
  return isLink && above.slice(0, -link.length).trimEnd().endsWith(FULL_TEXT)
}

/** Texts that Ombrel adds itself have a note at their end that says where they come from. The first match counts. */
const ORIGIN_NOTES: [note: RegExp, via: CaptureVia][] = [
  [/^captured from a screenshot/, 'snap'],
  [/^imported from a claude/, 'ai-chat'],
  [/^saved from the clipboard/, 'clipboard'],
  [/evening review/, 'review'],
  [/^source:/, 'chat'],
]

/** Returns how a page has come into Knowledge, for its front matter. */
export function captureVia(source: IngestSource): CaptureVia {
  if (source.kind === 'file') return 'file'
  const note = source.text.trimEnd().split('\n---\n').at(-1)!.trim().toLowerCase()
  return ORIGIN_NOTES.find(([pattern]) => pattern.test(note))?.[1] ?? 'pasted'
}
