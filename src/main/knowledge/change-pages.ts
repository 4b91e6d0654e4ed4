// Changes pages that other programs may be writing at the same time, without losing anybody's text.

import type { PagePlace } from '../../shared/contract/wiki.ts'
import { changeFilesAtomic, type TextChange } from '../foundation/atomic-write.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { givingWay } from '../foundation/give-way.ts'
import { readToChange } from '../foundation/read-text.ts'
import { invalidateWikiPage } from './page-list.ts'
import { pagesChanged } from './pages.ts'
import { resolveWikiPath } from './wikis.ts'

export interface PageChange extends PagePlace {
  /** Gets the page's current text and returns the new one. Returning the same text leaves the page unchanged. */
  change: (text: string) => string
  /** Whether the page keeps its date, since what it says stays the same. */
  isMinor?: boolean
}

/** How often to start again when another program writes to one of the pages at the same time. */
const TRIES = 5

/** Changes a page without letting anything else run in between. Returns whether its text is different now. */
export function changePage(page: PageChange): boolean {
  const steps = changeInSteps([page])
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value > 0
  }
}

/**
 * Changes all of these pages, or none when one of them can't be written. Returns how many have a different text now.
 */
export async function changePages(pages: PageChange[]): Promise<number> {
  const steps = changeInSteps(pages)
  const giveWay = givingWay()
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
    await giveWay()
  }
}

/** Does the work in steps, so that the caller can let other work run in between. */
function* changeInSteps(pages: PageChange[]): Generator<undefined, number> {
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
  throw new ErrorForUser({
    en: 'Another program is writing to this page right now — try again.',
    zh: '另一个程序正在写这个页面——请稍后再试。',
  })
}
