// Writes the Markdown of a knowledge page that is made from a document or a text, and recognizes such a page again.

import type { IngestSource } from '../../shared/contract/knowledge.ts'
import type { CaptureVia } from '../../shared/knowledge/capture-vias.ts'
import { fieldIn, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { asItem } from '../../shared/knowledge/front-properties.ts'
import { asMarkdown } from './as-markdown.ts'
import type { DistillResult } from './distill.ts'
import type { ExtractedSource } from './extract-text.ts'
import type { OriginalFile, PageImage } from './page-assets.ts'

export interface DocumentPage extends DistillResult, ExtractedSource {
  via: CaptureVia
  images: PageImage[]
  original: OriginalFile | null
  quotesMail?: boolean
}

/** Returns the text of the page's file: first what is known about the document, and at the end its full text. */
export function documentPage(page: DocumentPage): string {
  const { title, tags, sourceLabel, via, images, original, converter, summary, keyPoints, otherTexts } = page
  const about = [
    ...(summary ? ['## Summary', '', summary, ''] : []),
    ...(keyPoints.length > 0 ? ['## Key points', '', ...keyPoints.map((point) => `- ${point}`), ''] : []),
  ]
  return [
    '---',
    `title: ${JSON.stringify(title)}`,
    `tags: [${tags.map(asItem).join(', ')}]`,
    `source: ${JSON.stringify(sourceLabel)}`,
    `via: ${via}`,
    `ingested: ${new Date().toISOString()}`,
    ...(images.length > 0 ? [`images: [${images.map(({ rel }) => rel).join(', ')}]`] : []),
    ...(original ? [`file: ${JSON.stringify(original.rel)}`] : []),
    ...(converter ? [`converter: ${converter}`] : []),
    ...(page.quotesMail ? ['quotesMail: true'] : []),
    '---',
    '',
    `# ${title}`,
    '',
    ...images.map(({ caption, rel }) => `![${caption}](${rel})`),
    ...(images.length > 0 ? [''] : []),
    ...(about.length > 0 ? [...about, '---', ''] : []),
    ...(otherTexts ? [UNSURE, ''] : []),
    FULL_TEXT,
    '',
    ...(original ? [`[${original.name.replace(/[[\]]/g, '')}](${original.rel})`, ''] : []),
    asPartOfPage(asMarkdown(page, via)),
    '',
  ].join('\n')
}

const FULL_TEXT = '## Full text'

/** For a file in an unknown encoding that was added without asking the user which text is right. */
const UNSURE =
  "> Some letters may be wrong here: the file doesn't say how they are stored. Add it in Knowledge yourself to choose how it reads."

/** Makes the front matter of a text a code block, since Markdown would show it as a large heading inside a page. */
function asPartOfPage(text: string): string {
  const { front, body } = splitFrontmatter(text)
  return /^[\w-]+:/.test(front) ? `\`\`\`yaml\n${front}\n\`\`\`\n\n${body.trim()}`.trim() : text
}

const CLIPBOARD_NOTE = '\n\n---\nSaved from the clipboard on '

/**
 * Removes the note that says when a text was copied. Without it, a text that is saved a second time can be recognized
 * as the same.
 */
export function withoutCopyTime(text: string): string {
  const at = text.lastIndexOf(CLIPBOARD_NOTE)
  const isAtEnd = at >= 0 && !text.includes('\n', at + CLIPBOARD_NOTE.length)
  return isAtEnd ? text.slice(0, at) : text
}

/** The forms in which a page can have the text of a document. Earlier versions wrote all texts as they were. */
export function storedForms(source: ExtractedSource, via: CaptureVia): string[] {
  const { text } = source
  const forms = [text, asMarkdown(source, via), asMarkdown({ text, sourceLabel: '' }, 'file')]
  return [...new Set(forms.map((form) => withoutCopyTime(asPartOfPage(form))))]
}

/** Whether the full text of a stored page is exactly this text, which is one of its `storedForms`. */
export function isPageWithText(stored: string, page: string): boolean {
  const content = withoutCopyTime(page.replace(/\n$/, ''))
  if (!content.endsWith(`\n\n${stored}`)) return false
  const above = content.slice(0, -stored.length - 2).trimEnd()
  if (above.endsWith(FULL_TEXT)) return true
  // Only the link to the original file may stand between the heading and the text. Anything else belongs to a longer
  // text.
  const link = above.slice(above.lastIndexOf('\n') + 1)
  const original = fieldIn(splitFrontmatter(page).front, 'file')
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
