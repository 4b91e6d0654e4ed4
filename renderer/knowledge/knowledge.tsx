import { useEffect } from 'react'
import { AddDialog } from './add/add-dialog.tsx'
import { followArrivals } from './arrivals.ts'
import { Column } from './column.tsx'
import { loadPages, useKnowledge } from './known-pages.ts'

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
      <div className="min-w-0 flex-1 border-l border-line" />
      <AddDialog />
    </div>
  )
}
