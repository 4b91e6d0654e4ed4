// What texts about meetings lead to: the pages of the people and things they mention, searches for what they cite, and
// the line of the transcript that a moment belongs to. The links take the forms that the Markdown renderer knows.

import type { KnowledgeEntity } from '../../src/shared/contract/knowledge.ts'
import { anchorSeconds } from '../../src/shared/summary-anchors.ts'
import { escapeRe, WORD_CHARACTER } from '../../src/shared/text.ts'
import { segmentStart } from '../live/clock.ts'

const CODE = '```[\\s\\S]*?```|`[^`\\n]+`'
const LINK = '\\[\\[[^[\\]\\n]+\\]\\]|\\[[^\\]\\n]*\\]\\([^)\\n]*\\)'

/** Links the first mention of each entity to its page; `selfId` is the page being read. */
export function autoLinkEntities(markdown: string, entities: KnowledgeEntity[], selfId?: string): string {
  const forms = entities
    .map((entity) => ({ ...entity, id: `${entity.wiki}/${entity.relPath}` }))
    .filter(({ id }) => id !== selfId)
    .flatMap(({ id, name, aliases }) => [name, ...aliases].map((form) => ({ id, form: form.trim() })))
    .filter(({ form }) => form.length >= 2)
    .sort((a, b) => b.form.length - a.form.length)
  const linked = new Set<string>()

  return changeProse(markdown, `${CODE}|${LINK}`, (prose) => {
    // Every other piece is a new link, where nothing more is linked.
    const pieces = [prose]
    for (const { id, form } of forms) {
      if (linked.has(id) || !prose.includes(form)) continue
      const mention = standalone(form)
      const at = pieces.findIndex((piece, index) => index % 2 === 0 && mention.test(piece))
      if (at < 0) continue
      const start = pieces[at]!.search(mention)
      const [before, after] = [pieces[at]!.slice(0, start), pieces[at]!.slice(start + form.length)]
      pieces.splice(at, 1, before, link(form, 'entity', id), after)
      linked.add(id)
    }
    return pieces.join('')
  })
}

/** A name that is no part of a longer word, of a path or of an address. */
function standalone(form: string): RegExp {
  const before = `(?<![${WORD_CHARACTER}\\[\\/.:#@_\\-])`
  const after = `(?![${WORD_CHARACTER}\\/_\\-]|\\]\\(|\\.${WORD_CHARACTER})`
  return new RegExp(before + escapeRe(form) + after, 'v')
}

/** Makes each citation, written [[like this]], a search for its text. */
export function linkCitations(markdown: string): string {
  return changeProse(markdown, CODE, (prose) =>
    prose.replace(/\[\[([^[\]\n]{2,80})\]\]/g, (_, cited: string) => link(cited, 'wikisearch', cited)),
  )
}

function changeProse(markdown: string, others: string, change: (prose: string) => string): string {
  return markdown
    .split(new RegExp(`(${others})`))
    .map((piece, index) => (index % 2 === 0 ? change(piece) : piece))
    .join('')
}

function link(text: string, kind: 'entity' | 'wikisearch', target: string): string {
  // A parenthesis would end the link.
  const encoded = encodeURIComponent(target).replace(/\(/g, '%28').replace(/\)/g, '%29')
  return `[${text}](#${kind}=${encoded})`
}

const ROUNDING_SECONDS = 0.5

/** Which segment of a transcript was being spoken at a time such as "12:03"; -1 when none was. */
export function segmentIndexAt(segments: { time?: string }[], anchor: string): number {
  const sought = anchorSeconds(anchor) + ROUNDING_SECONDS
  let current = -1
  for (const [index, { time }] of segments.entries()) {
    const start = anchorSeconds(segmentStart(time))
    if (start > sought) break
    // Neither test holds for a segment without a time.
    if (start <= sought) current = index
  }
  return current
}
