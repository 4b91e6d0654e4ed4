import type { IngestResult } from '../../../src/shared/contract/knowledge.ts'
import { samePage } from '../../../src/shared/knowledge/page-place.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { openPlace } from '../arrivals.ts'
import { loadPages, useKnowledge } from '../known-pages.ts'
import { useOpenPage } from '../page/page-state.ts'

/** Remembers where the user is now. What it answers opens an added page there, or offers it to who has gone on. */
export function rememberPlace(): (added: IngestResult) => Promise<void> {
  const before = useKnowledge.getState()
  return async (added) => {
    const now = useKnowledge.getState()
    const hasStayed =
      useApp.getState().view === 'wiki' &&
      useOpenPage.getState().draft === null &&
      samePage(now.selected, before.selected) &&
      now.query === before.query &&
      now.segment === before.segment &&
      // The very first page brings the first space.
      (now.space === before.space || before.space === null)
    if (hasStayed) return openPlace(added)
    void loadPages()
    showActionToast(`Added “${added.title}”`, 'success', {
      label: 'Open',
      run: () => useApp.getState().openWikiPage(added.wiki, added.relPath),
    })
  }
}
