// Cuts pages into chunks, so that a search can find the passage of a long page that answers the question.

import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'

export interface KnowledgeChunk {
  text: string
  /** The nearest heading above the chunk. */
  heading?: string
  /** The position of the chunk in the page, front matter included. */
  offset: number
}

const CHUNK_SIZE = 500
const CHUNK_OVERLAP = 80

const HEADING = /^#{1,6}[^\S\n]+(\S[^\n]*)\n?/gm

export function chunkContent(content: string): KnowledgeChunk[] {
  const { head, body } = splitFrontmatter(content)
  const chunks: KnowledgeChunk[] = []
  let start = head.length
  let heading: string | undefined
  for (const match of body.matchAll(HEADING)) {
    const at = head.length + match.index
    addSection(chunks, content, start, at, heading)
    start = at + match[0].length
    heading = match[1]!.trimEnd()
  }
  addSection(chunks, content, start, content.length, heading)
  return chunks
}

function addSection(chunks: KnowledgeChunk[], content: string, start: number, end: number, heading?: string) {
  for (let offset = start; offset < end; offset += CHUNK_SIZE - CHUNK_OVERLAP) {
    const text = content.slice(offset, Math.min(offset + CHUNK_SIZE, end))
    if (text.trim()) chunks.push({ text, offset, ...(heading && { heading }) })
    if (offset + CHUNK_SIZE >= end) return
  }
}
