import { readFileSync } from 'node:fs'
import type { PagePlace } from '../../shared/contract/knowledge.ts'
import { changeFilesAtomicSync } from '../foundation/atomic-write.ts'
import { invalidateWikiPage } from './corpus.ts'
import { pagesChanged } from './pages.ts'
import { resolveWikiPath } from './wikis.ts'

interface PageChange extends PagePlace {
  /** Answers the page's new text; the old one leaves the page as it is. */
  change: (text: string) => string
}

/** Also other programs write pages, all the time for some moments. */
const TRIES = 5

/** Changes all of these pages or none, each from its text as it stands now. Answers how many did change. */
export function changePages(pages: PageChange[]): number {
  for (let attempt = 1; attempt <= TRIES; attempt++) {
    const changes = pages
      .map(({ wiki, relPath, change }) => {
        const path = resolveWikiPath(wiki, relPath)
        const before = readFileSync(path, 'utf8')
        return { path, before, after: change(before) }
      })
      .filter(({ before, after }) => after !== before)
    if (!changeFilesAtomicSync(changes)) continue
    for (const { wiki, relPath } of pages) invalidateWikiPage(wiki, relPath)
    if (changes.length > 0) pagesChanged.emit()
    return changes.length
  }
  throw new Error('Another program is writing to this page right now — try again.')
}
