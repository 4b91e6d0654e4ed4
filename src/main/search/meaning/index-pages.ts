import { createHash } from 'node:crypto'
import type { WikiPageMeta } from '../../../shared/contract/knowledge.ts'
import { pageKey } from '../../../shared/knowledge/page-place.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { fileOf } from '../../knowledge/page-list.ts'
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

/** Makes the vectors of what has changed and drops those of pages that are gone. */
export async function indexPages(store: VectorStore, pages: WikiPageMeta[], pass: Pass): Promise<void> {
  const giveWay = givingWay()
  const indexed = new Map((await store.call('pages')).map((page) => [pageKey(page), page]))
  const due: WikiPageMeta[] = []
  for (const page of pages) {
    await giveWay()
    const key = pageKey(page)
    const before = indexed.get(key)
    indexed.delete(key)
    const { size } = fileOf(page)
    // A page whose links follow a rename keeps its time.
    if (before?.mtime !== page.mtime || (before.size ?? size) !== size) due.push(page)
    else if (before.size === null) await store.call('recordSize', page, size)
  }
  pass.began?.(due.length)
  for (const vanished of indexed.values()) await store.call('removePage', vanished)
  for (const page of due) {
    await indexPage(store, page, pass)
    pass.pageDone?.()
  }
}

/** Of a page that was only edited, most texts have their vectors already. */
async function indexPage(store: VectorStore, page: WikiPageMeta, { embed }: Pass): Promise<void> {
  const { size } = fileOf(page)
  const content = pageText(page)
  // The page is gone by now, which the next pass sees.
  if (content === null) return
  const known = new Set(await store.call('hashesOf', page))
  const places: ChunkPlace[] = []
  const vectors: (Float32Array | null)[] = []
  for (const { heading, offset, text } of chunkContent(content)) {
    const told = heading ? `${heading}\n${text}` : text
    const hash = createHash('sha1').update(told).digest('hex').slice(0, 16)
    places.push({ heading, offset, hash })
    vectors.push(known.has(hash) ? null : await embed(told))
  }
  const { wiki, relPath, mtime, tags = [] } = page
  await store.call('replacePage', { wiki, relPath, mtime, size, tags }, places, vectors)
}
