// Reads the first lines of the knowledge page that a link leads to.

import type { PagePlace } from '../../../src/shared/contract/wiki.ts'
import { fieldIn, splitFrontmatter } from '../../../src/shared/knowledge/front-matter.ts'
import { linkedPages, titleInLink } from '../../../src/shared/knowledge/linked-pages.ts'
import { partsOfPage } from '../../../src/shared/knowledge/page-parts.ts'
import { shownTitle } from '../../../src/shared/knowledge/page-title.ts'
import { stripAnchors } from '../../../src/shared/meetings/summary-anchors.ts'
import { inOneLine } from '../../../src/shared/text.ts'
import { ombrel } from '../../ombrel.ts'
import type { LinkTarget } from './link-target.ts'

export interface PagePreview {
  title: string
  /** Empty for a page without text. */
  text: string
}

const PREVIEW_TTL_MS = 15_000
const PREVIEW_LENGTH = 320

const previews = new Map<string, { at: number; task: Promise<PagePreview | null> }>()

/** Returns null when there is nothing to show. A preview is kept for a while for further links to the page. */
export function loadPreview(target: LinkTarget): Promise<PagePreview | null> {
  const key = JSON.stringify(target)
  const known = previews.get(key)
  if (known && Date.now() - known.at < PREVIEW_TTL_MS) return known.task

  const task = findPreview(target).catch(() => null)
  const entry = { at: Date.now(), task }
  previews.set(key, entry)
  void task.then((preview) => {
    if (!preview && previews.get(key) === entry) previews.delete(key)
  })
  return task
}

async function findPreview(target: LinkTarget): Promise<PagePreview | null> {
  if (target.kind === 'page') {
    const { wiki, relPath } = target
    return relPath ? readPreview({ wiki, relPath }) : null
  }
  if (target.kind !== 'search') return null
  const hits = await ombrel.wiki.search({ query: titleInLink(target.query) })
  const hit = linkedPages(hits, target.query, target.wiki)[0] ?? hits[0]
  return hit ? readPreview(hit) : null
}

async function readPreview({ wiki, relPath }: PagePlace): Promise<PagePreview> {
  const { content } = await ombrel.wiki.read({ wiki, relPath })
  const { front, body } = splitFrontmatter(content)
  const parts = partsOfPage(front, body)
  const text = parts.map((part) => (part.written === 'markdown' ? withoutMarks(part.text) : part.text))
  return {
    title: shownTitle(relPath, fieldIn(front, 'title'), body),
    text: inOneLine(text.join('\n')).slice(0, PREVIEW_LENGTH),
  }
}

function withoutMarks(markdown: string): string {
  return stripAnchors(markdown)
    .replace(/^#{1,6}[ \t].*$/gm, '')
    .replace(/!\[[^[\]]*\]\([^)\n]*\)?/g, '')
    .replace(/\[\[([^[\]|\\]+)(?:\\?\|[^[\]]*)?\]\]/g, '$1')
    .replace(/\[([^[\]]*)\]\([^)\n]*\)?/g, '$1')
    .replace(/[*_>`]/g, '')
}
