// Makes the vectors of pages for the search by meaning.

import { createHash } from 'node:crypto'
import type { WikiPageMeta } from '../../../shared/contract/wiki.ts'
import { pageKey } from '../../../shared/knowledge/page-place.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { fileOf } from '../../knowledge/page-list.ts'
import { pageText } from '../../knowledge/page-text.ts'
import { chunkContent } from '../chunks.ts'
import type { ChunkPlace } from './stored-vectors.ts'
import type { VectorStore } from './vector-store.ts'

interface Pass {
  embed(text: string): Promise<Float32Array>
  /** Gets the number of pages that have changed. */
  began?(due: number): void
  pageDone?(): void
}

/** Makes the vectors of pages that have changed, and removes those of deleted pages. */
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
    // The size is compared too, since a page keeps its date when only its links were changed after a rename.
    if (before?.mtime !== page.mtime || before.size !== size) due.push(page)
  }
  pass.began?.(due.length)
  for (const vanished of indexed.values()) await store.call('removePage', vanished)
  // New vectors may take hours, and those of deleted pages don't wait for them.
  if (indexed.size > 0) await store.call('eraseDeleted')
  for (const page of due) {
    await indexPage(store, page, pass)
    pass.pageDone?.()
  }
  if (due.length > 0) await store.call('eraseDeleted')
}

/** Makes the vectors of a page, except for texts that have not changed. */
async function indexPage(store: VectorStore, page: WikiPageMeta, { embed }: Pass): Promise<void> {
  const { size } = fileOf(page)
  const content = pageText(page)
  // The page was deleted in the meantime. The next pass removes its vectors.
  if (content === null) return
  const known = new Set(await store.call('hashesOf', page))
  const places: ChunkPlace[] = []
  const vectors: (Float32Array | null)[] = []
  for (const { heading, offset, text } of chunkContent(content)) {
    const passage = heading ? `${heading}\n${text}` : text
    const hash = createHash('sha1').update(passage).digest('hex').slice(0, 16)
    places.push({ heading, offset, hash })
    vectors.push(known.has(hash) ? null : await embed(passage))
  }
  const { wiki, relPath, mtime, tags = [] } = page
  await store.call('replacePage', { wiki, relPath, mtime, size, tags }, places, vectors)
}
