import { readFileSync } from 'node:fs'
import type { WikiPageMeta } from '../../shared/contract/knowledge.ts'
import { givingWay } from '../foundation/give-way.ts'
import { listWikiPages } from './page-list.ts'
import { resolveWikiPath } from './wikis.ts'

/** A page with its whole text, as search and index read it. */
export interface CorpusFile {
  wiki: string
  relPath: string
  mtime: number
  content: string
  tags: string[]
  meta: WikiPageMeta
}

const contentCache = new Map<string, { mtime: number; content: string }>()

/** All pages, the latest change first. Only texts that changed since the last call are read again. */
export async function loadCorpus(): Promise<CorpusFile[]> {
  const giveWay = givingWay()
  const corpus: CorpusFile[] = []
  for (const meta of await listWikiPages()) {
    const content = contentOf(meta)
    if (content === null) continue
    const { wiki, relPath, mtime, tags = [] } = meta
    corpus.push({ wiki, relPath, mtime, content, tags, meta })
    await giveWay()
  }
  return corpus
}

/** For who changes or deletes a page: its text is read anew. */
export function invalidateWikiPage(wiki: string, relPath: string): void {
  contentCache.delete(`${wiki}/${relPath}`)
}

/** Null when the page is gone or can't be read. */
function contentOf({ wiki, relPath, mtime }: WikiPageMeta): string | null {
  const key = `${wiki}/${relPath}`
  const cached = contentCache.get(key)
  if (cached?.mtime === mtime) return cached.content
  try {
    const content = readFileSync(resolveWikiPath(wiki, relPath), 'utf8')
    contentCache.set(key, { mtime, content })
    return content
  } catch {
    return null
  }
}
