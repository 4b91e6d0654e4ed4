import type { IngestResult } from '../../../src/shared/contract/wiki.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { samePage } from '../../../src/shared/knowledge/page-place.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { languageNow } from '../../ui/language.ts'
import { loadPages, useKnowledge } from '../known-pages.ts'
import { openPlace } from '../navigation.ts'
import { useOpenPage } from '../page/page-state.ts'

/**
 * Remembers what the user is looking at while a page is being added. Returns a function to call with the finished page: it opens
 * the page if the user is still there, and otherwise offers it in a toast.
 */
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
      // Before the very first page there was no space.
      (now.space === before.space || before.space === null)
    if (hasStayed) return openPlace(added)
    void loadPages()
    const language = languageNow()
    const done = textIn(language, { en: `Added “${added.title}”`, zh: `已添加「${added.title}」` })
    showActionToast(done, 'success', {
      label: textIn(language, { en: 'Open', zh: '打开' }),
      run: () => useApp.getState().openWikiPage(added.wiki, added.relPath),
    })
  }
}
