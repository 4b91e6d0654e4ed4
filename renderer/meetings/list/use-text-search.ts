import { useEffect, useState } from 'react'
import type { MeetingSearchHit } from '../../../src/shared/contract/meetings.ts'
import { isSearchable } from '../../../src/shared/words/searchable.ts'
import { takeAnswer } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'

/** Searches all transcripts and summaries. The hits of the last query stay until there are new ones. */
export function useTextSearch(query: string): { hits: MeetingSearchHit[]; isSearching: boolean } {
  const [found, setFound] = useState<{ query: string; hits: MeetingSearchHit[] }>({ query: '', hits: [] })

  useEffect(() => {
    const search = isSearchable(query) ? ombrel.meetings.search(query) : Promise.resolve([])
    const take = (hits: MeetingSearchHit[]) => setFound({ query, hits })
    return takeAnswer(search, take, () => take([]))
  }, [query])

  return { hits: found.hits, isSearching: found.query !== query }
}
