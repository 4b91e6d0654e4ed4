import { useEffect, useState } from 'react'
import type { MeetingSearchHit } from '../../../src/shared/contract/meetings.ts'
import { takeAnswer } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'

// One letter stands in every transcript.
const SHORTEST_QUERY = 2

/** Looks for the query in all transcripts and summaries. The hits of the query before stay until the new ones come. */
export function useDeepSearch(query: string): { hits: MeetingSearchHit[]; isSearching: boolean } {
  const [found, setFound] = useState<{ query: string; hits: MeetingSearchHit[] }>({ query: '', hits: [] })

  useEffect(() => {
    const search = query.length < SHORTEST_QUERY ? Promise.resolve([]) : ombrel.meetings.search(query)
    const take = (hits: MeetingSearchHit[]) => setFound({ query, hits })
    return takeAnswer(search, take, () => take([]))
  }, [query])

  return { hits: found.hits, isSearching: found.query !== query }
}
