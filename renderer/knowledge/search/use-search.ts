import { useEffect, useState } from 'react'
import type { WikiSearchHit } from '../../../src/shared/contract/wiki.ts'
import { askLater } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'
import { ALL_SPACES } from '../page-kinds.ts'

const SEARCH_DEBOUNCE_MS = 200

interface Search {
  /** What is being searched for; empty if nothing is. Follows the typed text after a short pause. */
  sought: string
  /** The hits of the last search, which stay until there are new ones; null before the first search has ended. */
  hits: WikiSearchHit[] | null
  hasFailed: boolean
}

const NOTHING: Search = { sought: '', hits: null, hasFailed: false }

/** Searches the pages of a space for the typed text, and again as soon as pages can also be found by their meaning. */
export function useSearch(typed: string, space: string | null, findsMeaning: boolean): Search {
  const [search, setSearch] = useState(NOTHING)
  const query = typed.trim()

  // biome-ignore lint/correctness/useExhaustiveDependencies: `findsMeaning` only has to start the search again
  useEffect(() => {
    if (!query) return setSearch(NOTHING)
    const ask = () => {
      setSearch((last) => (last.hits ? last : { ...NOTHING, sought: query }))
      const scope = space === null || space === ALL_SPACES ? undefined : { wiki: space }
      return ombrel.wiki.search({ query, scope }).catch(() => null)
    }
    return askLater(SEARCH_DEBOUNCE_MS, ask, (hits) => setSearch({ sought: query, hits, hasFailed: !hits }))
  }, [query, space, findsMeaning])

  // When the field is emptied, the list of pages returns at once.
  return query ? search : NOTHING
}
