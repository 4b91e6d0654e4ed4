// Links, the palette and other screens can lead to a page, a search or a space in Knowledge. They put their wish into the store
// of the main window, where the Knowledge screen picks it up.

import type { PagePlace } from '../../src/shared/contract/wiki.ts'
import { textIn } from '../../src/shared/interface-language.ts'
import { linkedPages } from '../../src/shared/knowledge/linked-pages.ts'
import { samePage } from '../../src/shared/knowledge/page-place.ts'
import { newestOnly } from '../app/late-answers.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { languageNow } from '../ui/language.ts'
import { findPage, openPage, revealPage, revealSpace } from './knowledge-state.ts'
import { loadPages, useKnowledge, whenListed } from './known-pages.ts'

/** Shows what other screens have asked for, and what they ask for from now on. Returns the function that ends this. */
export function followNavigation(): () => void {
  takeNavigation()
  return useApp.subscribe(takeNavigation)
}

function takeNavigation(): void {
  const { wikiFocus, wikiSearchSeed, wikiScopeSeed, wikiOfLink } = useApp.getState()
  if (!wikiFocus && !wikiSearchSeed && !wikiScopeSeed) return
  useApp.setState({ wikiFocus: null, wikiSearchSeed: null, wikiScopeSeed: null })
  if (wikiScopeSeed) useKnowledge.setState(revealSpace(wikiScopeSeed))
  if (wikiSearchSeed) void search(wikiSearchSeed, wikiOfLink)
  if (wikiFocus) void openPlace(wikiFocus)
}

/** Starts a search. Links between pages search for a title, so the page that is meant also opens. */
async function search(query: string, wikiOfLink: string | null): Promise<void> {
  useKnowledge.setState({ query })
  if (!useKnowledge.getState().pages) await whenListed()
  const { pages, query: current } = useKnowledge.getState()
  const [titled, ...others] = linkedPages(pages ?? [], query, wikiOfLink)
  if (titled && others.length === 0 && current === query) {
    useKnowledge.setState((state) => openPage(state, titled))
  }
}

const begin = newestOnly()

const GONE = { en: "That page isn't in Knowledge any more", zh: '这个页面已经不在知识库里了' }

/** Opens a page by its place. If the page is newer than the list, the list is read again first. */
export async function openPlace(place: PagePlace): Promise<void> {
  const isNewest = begin()
  // A page that has moved away from this place doesn't count yet: a new one may lie there by now.
  const isListed = () => useKnowledge.getState().pages?.some((page) => samePage(page, place))
  if (!isListed()) await whenListed()
  if (!isListed()) await loadPages()
  // The user has followed another link in the meantime.
  if (!isNewest()) return
  const page = findPage(useKnowledge.getState(), place)
  if (page) useKnowledge.setState((state) => revealPage(state, page))
  else if (!useKnowledge.getState().hasFailed) showActionToast(textIn(languageNow(), GONE), 'warning')
}
