import type { WikiPageMeta } from '../../../shared/contract/knowledge.ts'
import { pageKey } from '../../../shared/knowledge/page-place.ts'
import { pageText } from '../../knowledge/page-text.ts'
import { chunkContent } from '../chunks.ts'
import type { VectorStore } from './vector-store.ts'

interface Pass {
  embed(text: string): Promise<Float32Array>
  /** So many pages have changed. */
  began?(due: number): void
  pageDone?(): void
}

/** Makes the vectors of the pages that have changed and drops those of pages that are gone. */
export async function indexPages(store: VectorStore, pages: WikiPageMeta[], pass: Pass): Promise<void> {
  const indexed = new Map(store.pages().map((page) => [pageKey(page), page]))
  const due: WikiPageMeta[] = []
  for (const page of pages) {
    const key = pageKey(page)
    if (indexed.get(key)?.mtime !== page.mtime) due.push(page)
    indexed.delete(key)
  }
  pass.began?.(due.length)
  for (const vanished of indexed.values()) await store.removePage(vanished)
  for (const page of due) {
    const chunks = chunkContent(pageText(page) ?? '')
    const vectors: Float32Array[] = []
    for (const { heading, text } of chunks) {
      vectors.push(await pass.embed(heading ? `${heading}\n${text}` : text))
    }
    await store.replacePage({ ...page, tags: page.tags ?? [] }, chunks, vectors)
    pass.pageDone?.()
  }
}
