import { readFileSync } from 'node:fs'
import type { WikiPageMeta } from '../../shared/contract/knowledge.ts'
import { givingWay } from '../foundation/give-way.ts'
import { listWikiPages } from './page-list.ts'
import { resolveWikiPath } from './wikis.ts'

/**
 * A page with its whole text, as search and index read it: a letter and its mark, which Macs write as two characters, are
 * one here. The file may have it otherwise.
 */
export interface CorpusFile {
  wiki: string
  relPath: string
  mtime: number
  content: string
  tags: string[]
  meta: WikiPageMeta
}

/** The list has the same object for a page until it changes, so that a text is forgotten together with its page. */
const read = new WeakMap<WikiPageMeta, CorpusFile>()

/**
 * All pages, the latest change first. One that has not changed since the last call is the same object as then. Who works
 * through every text does so in `each`: while thousands are read in a row, the garbage collector finds nothing but texts
 * to keep, and moving them halts everything for a tenth of a second.
 */
export async function loadCorpus(each?: (page: CorpusFile) => void): Promise<CorpusFile[]> {
  const giveWay = givingWay()
  const corpus: CorpusFile[] = []
  for (const meta of await listWikiPages()) {
    const page = read.get(meta) ?? readPage(meta)
    if (page) {
      corpus.push(page)
      each?.(page)
    }
    await giveWay()
  }
  return corpus
}

/** Null when the page is gone or can't be read. */
function readPage(meta: WikiPageMeta): CorpusFile | null {
  const { wiki, relPath, mtime, tags = [] } = meta
  try {
    const content = readFileSync(resolveWikiPath(wiki, relPath), 'utf8').normalize('NFC')
    const page = { wiki, relPath, mtime, content, tags, meta }
    read.set(meta, page)
    return page
  } catch {
    return null
  }
}
