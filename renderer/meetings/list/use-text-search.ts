import { useEffect, useState } from 'react'
import type { MeetingSearchHit } from '../../../src/shared/contract/meetings.ts'
import { takeAnswer } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'

// A single letter is found in every transcript.
const SHORTEST_QUERY = 2

/** Searches all transcripts and summaries. The hits of the last query stay until there are new ones. */
export function useTextSearch(query: string): { hits: MeetingSearchHit[]; isSearching: boolean } {
  const [found, setFound] = useState<{ query: string; hits: MeetingSearchHit[] }>({ query: '', hits: [] })

  useEffect(() => {
    const search = query.length < SHORTEST_QUERY ? Promise.resolve([]) : ombrel.meetings.search(query)
    const take = (hits: MeetingSearchHit[]) => setFound({ query, hits })
    return takeAnswer(search, take, () => take([]))
  }, [query])

  return { hits: found.hits, isSearching: found.query !== query }
}
