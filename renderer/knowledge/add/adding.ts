// What is on its way to becoming a page: reading and distilling a document can take minutes, and the user goes on
// with something else meanwhile.

import { create } from 'zustand'
import type { IngestResult } from '../../../src/shared/contract/knowledge.ts'
import { samePage } from '../../../src/shared/page-place.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { openPlace } from '../arrivals.ts'
import { loadPages, useKnowledge } from '../known-pages.ts'
import { useOpenPage } from '../page/page-state.ts'

/** The names of what is being added. */
export const useAdding = create<{ names: string[] }>(() => ({ names: [] }))

export async function whileAdding<Result>(names: string[], work: () => Promise<Result>): Promise<Result> {
  useAdding.setState((adding) => ({ names: [...adding.names, ...names] }))
  try {
    return await work()
  } finally {
    useAdding.setState((adding) => ({ names: withoutEach(adding.names, names) }))
  }
}

/** Two documents can have the same name. */
function withoutEach(all: string[], done: string[]): string[] {
  const left = [...all]
  for (const name of done) left.splice(left.indexOf(name), 1)
  return left
}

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
