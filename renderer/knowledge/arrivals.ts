// Links, the palette and other screens lead to a page, to a search or to a space. What they ask for waits in the main
// window's store until this screen takes it.

import type { PagePlace } from '../../src/shared/contract/knowledge.ts'
import { newestOnly } from '../app/late-answers.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { findPage, openPage, revealPage, revealSpace } from './knowledge-state.ts'
import { loadPages, useKnowledge, whenListed } from './known-pages.ts'

/** Takes what waits and what comes; answers the function that ends it. */
export function followArrivals(): () => void {
  takeArrivals()
  return useApp.subscribe(takeArrivals)
}

function takeArrivals(): void {
  const { wikiFocus, wikiSearchSeed, wikiScopeSeed } = useApp.getState()
  if (!wikiFocus && !wikiSearchSeed && !wikiScopeSeed) return
  useApp.setState({ wikiFocus: null, wikiSearchSeed: null, wikiScopeSeed: null })
  if (wikiScopeSeed) useKnowledge.setState(revealSpace(wikiScopeSeed))
  if (wikiSearchSeed) void search(wikiSearchSeed)
  if (wikiFocus) void openPlace(wikiFocus)
}

/** A link between pages names the other by its title: that page opens beside what else was found. */
async function search(query: string): Promise<void> {
  useKnowledge.setState({ query })
  if (!useKnowledge.getState().pages) await whenListed()
  const { pages, query: current } = useKnowledge.getState()
  const title = query.trim().normalize('NFC').toLowerCase()
  const [titled, ...others] = pages?.filter((page) => page.title.toLowerCase() === title) ?? []
  if (titled && others.length === 0 && current === query) {
    useKnowledge.setState((state) => openPage(state, titled))
  }
}

const begin = newestOnly()

/** Opens a page by its place. It may be newer than the list. */
export async function openPlace(place: PagePlace): Promise<void> {
  const isNewest = begin()
  const find = () => findPage(useKnowledge.getState(), place)
  if (!find()) await whenListed()
  if (!find()) await loadPages()
  // Somebody who has followed another link meanwhile wants that one.
  if (!isNewest()) return
  const page = find()
  if (page) useKnowledge.setState((state) => revealPage(state, page))
  else if (!useKnowledge.getState().hasFailed)
    showActionToast("That page isn't in Knowledge any more", 'warning')
}
