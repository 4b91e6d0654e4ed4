import type { WikiPageMeta } from '../../../shared/contract/knowledge.ts'
import { pageKey } from '../../../shared/knowledge/page-place.ts'
import { pageText } from '../../knowledge/page-text.ts'
import { chunkContent } from '../chunks.ts'
import type { ChunkPlace } from './stored-vectors.ts'
import type { VectorStore } from './vector-store.ts'

interface Pass {
  embed(text: string): Promise<Float32Array>
  /** So many pages have changed. */
  began?(due: number): void
  pageDone?(): void
}

/** Makes the vectors of the pages that have changed and drops those of pages that are gone. */
export async function indexPages(store: VectorStore, pages: WikiPageMeta[], pass: Pass): Promise<void> {
  const indexed = new Map((await store.call('pages')).map((page) => [pageKey(page), page]))
  const due: WikiPageMeta[] = []
  for (const page of pages) {
    const key = pageKey(page)
    if (indexed.get(key)?.mtime !== page.mtime) due.push(page)
    indexed.delete(key)
  }
  pass.began?.(due.length)
  for (const vanished of indexed.values()) await store.call('removePage', vanished)
  for (const page of due) {
    await indexPage(store, page, pass)
    pass.pageDone?.()
  }
}

async function indexPage(store: VectorStore, page: WikiPageMeta, { embed }: Pass): Promise<void> {
  const content = pageText(page)
  // The page is gone by now, which the next pass sees.
  if (content === null) return
  const places: ChunkPlace[] = []
  const vectors: Float32Array[] = []
  for (const { heading, offset, text } of chunkContent(content)) {
    places.push({ heading, offset })
    vectors.push(await embed(heading ? `${heading}\n${text}` : text))
  }
  const { wiki, relPath, mtime, tags = [] } = page
  await store.call('replacePage', { wiki, relPath, mtime, tags }, places, vectors)
}
