import type { IngestSource } from '../../shared/contract/knowledge.ts'
import type { CaptureVia } from '../../shared/knowledge/capture-vias.ts'
import { fieldIn, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { asItem } from '../../shared/knowledge/front-properties.ts'
import type { DistillResult } from './distill.ts'
import type { ExtractedSource } from './extract-text.ts'
import type { KeptImage, KeptOriginal } from './kept-files.ts'

export interface DocumentPage extends DistillResult, ExtractedSource {
  via: CaptureVia
  images: KeptImage[]
  original: KeptOriginal | null
}

/** The page as it is stored: about the document first, and at its end all that it says. */
export function documentPage(page: DocumentPage): string {
  const { title, tags, sourceLabel, via, images, original, converter, summary, keyPoints, text, others } =
    page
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
    '---',
    '',
    `# ${title}`,
    '',
    ...images.map(({ caption, rel }) => `![${caption}](${rel})`),
    ...(images.length > 0 ? [''] : []),
    ...(about.length > 0 ? [...about, '---', ''] : []),
    ...(others ? [UNSURE, ''] : []),
    FULL_TEXT,
    '',
    ...(original ? [`[${original.name.replace(/[[\]]/g, '')}](${original.rel})`, ''] : []),
    asPartOfPage(text),
    '',
  ].join('\n')
}

const FULL_TEXT = '## Full text'

/** Nobody was there to say which text the file holds. */
const UNSURE =
  "> Some letters may be wrong here: the file doesn't say how they are stored. Add it in Knowledge yourself to choose how it reads."

/** The properties of a note become code: in the middle of a page they would be read as one large heading. */
function asPartOfPage(text: string): string {
  const { front, body } = splitFrontmatter(text)
  return /^[\w-]+:/.test(front) ? `\`\`\`yaml\n${front}\n\`\`\`\n\n${body.trim()}`.trim() : text
}

const CLIPBOARD_NOTE = '\n\n---\nSaved from the clipboard on '

/** A text without the note that tells when it was copied: saved a second time, it is still the same text. */
export function withoutCopyTime(text: string): string {
  const at = text.lastIndexOf(CLIPBOARD_NOTE)
  const isAtEnd = at >= 0 && !text.includes('\n', at + CLIPBOARD_NOTE.length)
  return isAtEnd ? text.slice(0, at) : text
}

/** Whether a stored page holds this text and no other. */
export function isPageOf(text: string, page: string): boolean {
  const stored = asPartOfPage(text)
  const held = withoutCopyTime(page.replace(/\n$/, ''))
  if (!held.endsWith(`\n\n${stored}`)) return false
  const above = held.slice(0, -stored.length - 2).trimEnd()
  if (above.endsWith(FULL_TEXT)) return true
  // The link to the original may stand between, but no words of another text.
  const link = above.slice(above.lastIndexOf('\n') + 1)
  const original = fieldIn(splitFrontmatter(page).front, 'file')
  const isLink = original !== '' && link.startsWith('[') && link.endsWith(`](${original})`)
  return isLink && above.slice(0, -link.length).trimEnd().endsWith(FULL_TEXT)
}

/** Texts say in a note at their end where they come from. The first rule that holds counts. */
const NOTES: [note: RegExp, via: CaptureVia][] = [
  [/^captured from a screenshot/, 'snap'],
  [/^imported from a claude/, 'ai-chat'],
  [/^saved from the clipboard/, 'clipboard'],
  [/evening review/, 'review'],
  [/^source:/, 'chat'],
]

export function captureVia(source: IngestSource): CaptureVia {
  if (source.kind === 'file') return 'file'
  const note = source.text.trimEnd().split('\n---\n').at(-1)!.trim().toLowerCase()
  return NOTES.find(([pattern]) => pattern.test(note))?.[1] ?? 'pasted'
}
