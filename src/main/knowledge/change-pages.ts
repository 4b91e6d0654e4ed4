import type { PagePlace } from '../../shared/contract/knowledge.ts'
import { changeFilesAtomic, type TextChange } from '../foundation/atomic-write.ts'
import { givingWay } from '../foundation/give-way.ts'
import { readToChange } from '../foundation/read-text.ts'
import { invalidateWikiPage } from './page-list.ts'
import { pagesChanged } from './pages.ts'
import { resolveWikiPath } from './wikis.ts'

interface PageChange extends PagePlace {
  /** Answers the page's new text; the old one leaves the page as it is. */
  change: (text: string) => string
  /** The page says the same as before, and doesn't come up among the latest. */
  isMinor?: boolean
}

/** Also other programs write pages, all the time for some moments. */
const TRIES = 5

/** Changes a page in one go, from its text as it stands now; false when it stays as it is. */
export function changePage(page: PageChange): boolean {
  const steps = changing([page])
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value > 0
  }
}

/** Changes all of these pages or none, each from its text as it stands now. Answers how many did change. */
export async function changePages(pages: PageChange[]): Promise<number> {
  const steps = changing(pages)
  const giveWay = givingWay()
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
    await giveWay()
  }
}

/** Stops where others may run. */
function* changing(pages: PageChange[]): Generator<undefined, number> {
  for (let attempt = 1; attempt <= TRIES; attempt++) {
    const changes: TextChange[] = []
    for (const { wiki, relPath, change, isMinor } of pages) {
      const path = resolveWikiPath(wiki, relPath)
      const before = readToChange(path)
      const after = change(before)
      if (after !== before) changes.push({ path, before, after, isMinor })
      yield
    }
    if (!(yield* changeFilesAtomic(changes))) continue
    for (const { wiki, relPath } of pages) invalidateWikiPage(wiki, relPath)
    if (changes.length > 0) pagesChanged.emit()
    return changes.length
  }
  throw new Error('Another program is writing to this page right now — try again.')
}
