import { useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { pageKey } from '../../src/shared/knowledge/page-place.ts'
import { byCharacters } from '../../src/shared/text.ts'
import { together } from '../app/subscriptions.ts'
import { ombrel } from '../ombrel.ts'
import { AddDialog } from './add/add-dialog.tsx'
import { useAdding } from './add/adding.ts'
import { DropArea } from './add/drop-area.tsx'
import { Column } from './column.tsx'
import { KnowledgeGraphView } from './graph/graph.tsx'
import { findPage, ownSpacesOf, revealPage } from './knowledge-state.ts'
import { loadPages, saveCapturesInShownSpace, useKnowledge } from './known-pages.ts'
import { followNavigation } from './navigation.ts'
import { journalDaysIn } from './page/journal-rules.ts'
import { PageView } from './page/page-view.tsx'
import { followSharedPages } from './shared-pages.ts'

/**
 * Starts to read the list of pages. The main window calls this before it shows the screen, since listing ten thousand pages takes a
 * second.
 */
export function fetchPages(): void {
  void loadPages()
}

/** Meanwhile the list stays as it is. Otherwise each new page would move the rows below the pointer. */
const isAddingMany = () => useAdding.getState().names.length > 1

/** The Knowledge screen: the list of pages on the left, and the opened page or the graph beside it. */
export function Knowledge() {
  const segment = useKnowledge((state) => state.segment)
  useEffect(() => {
    fetchPages()
    // Other programs write pages too.
    window.addEventListener('focus', fetchPages)
    const stopFollowing = together(
      ombrel.wiki.onChanged(() => !isAddingMany() && fetchPages()),
      useAdding.subscribe((_, before) => before.names.length > 1 && !isAddingMany() && fetchPages()),
      followNavigation(),
      saveCapturesInShownSpace(),
      followSharedPages(),
    )
    return () => {
      window.removeEventListener('focus', fetchPages)
      stopFollowing()
      useKnowledge.setState({ query: '', locate: null })
    }
  }, [])
  const row = useRef<HTMLDivElement>(null)
  const open = useKnowledge(({ selected }) => (segment === 'graph' ? segment : selected && pageKey(selected)))
  // In a narrow window, the opened page is out of view until the row is scrolled.
  useLayoutEffect(() => {
    if (open) row.current!.scrollLeft = row.current!.scrollWidth
  }, [open])
  return (
    <>
      <DropArea>
        <div ref={row} className="flex h-full overflow-x-auto">
          <Column />
          <div className="min-w-88 flex-1 border-l border-line">
            {segment === 'graph' ? <KnowledgeGraphView onOpen={openNode} /> : <SelectedPage />}
          </div>
        </div>
      </DropArea>
      <AddDialog />
    </>
  )
}

/** Opens the page of a node in the graph. Nothing happens if the page has been deleted since the graph was read. */
function openNode(wiki: string, relPath: string) {
  useKnowledge.setState((state) => {
    const page = findPage(state, { wiki, relPath })
    return page ? revealPage(state, page) : {}
  })
}

function SelectedPage() {
  const pages = useKnowledge((state) => state.pages)
  const selected = useKnowledge((state) => state.selected)
  const locate = useKnowledge((state) => state.locate)
  const knownTags = useMemo(
    () => [...new Set((pages ?? []).flatMap(({ tags = [] }) => tags))].sort(byCharacters),
    [pages],
  )
  const journalDays = useMemo(() => journalDaysIn(pages ?? []), [pages])
  const folders = useKnowledge((state) => state.folders)
  const ownSpaces = useMemo(() => ownSpacesOf({ pages, folders }), [pages, folders])
  return <PageView page={selected} {...{ locate, knownTags, journalDays, ownSpaces }} />
}
