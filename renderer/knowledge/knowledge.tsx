import { useEffect, useMemo } from 'react'
import { byCharacters } from '../../src/shared/text.ts'
import { AddDialog } from './add/add-dialog.tsx'
import { followArrivals } from './arrivals.ts'
import { Column } from './column.tsx'
import { loadPages, useKnowledge } from './known-pages.ts'
import { journalDaysIn } from './page/journal-rules.ts'
import { PageView } from './page/page-view.tsx'

/** Everything that the user keeps: the list on the left, what is open beside it. */
export function Knowledge() {
  useEffect(() => {
    void loadPages()
    const stop = followArrivals()
    return () => {
      stop()
      useKnowledge.setState({ query: '', locate: null })
    }
  }, [])
  return (
    <div className="flex h-full">
      <Column />
      <div className="min-w-0 flex-1 border-l border-line">
        <SelectedPage />
      </div>
      <AddDialog />
    </div>
  )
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
  return <PageView page={selected} {...{ locate, knownTags, journalDays }} />
}
