import { useEffect, useState } from 'react'
import type { WikiSearchHit } from '../../../src/shared/contract/knowledge.ts'
import { askLater } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'
import { ALL } from '../page-kinds.ts'

const SEARCH_DEBOUNCE_MS = 200

interface Search {
  /** What is being looked for, once the typing rests; empty when nothing is. */
  sought: string
  /** The hits of the search before stay until the new ones come; null before the first. */
  hits: WikiSearchHit[] | null
  hasFailed: boolean
}

const NOTHING: Search = { sought: '', hits: null, hasFailed: false }

/** Looks for what is typed in the pages of a space, and once more when it can be found by its meaning too. */
export function useSearch(typed: string, space: string | null, findsMeaning: boolean): Search {
  const [search, setSearch] = useState(NOTHING)
  const query = typed.trim()

  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    if (!query) return setSearch(NOTHING)
    const ask = () => {
      setSearch((last) => (last.hits ? last : { ...NOTHING, sought: query }))
      const scope = space === null || space === ALL ? undefined : { wiki: space }
      return ombrel.wiki.search({ query, scope }).catch(() => null)
    }
    return askLater(SEARCH_DEBOUNCE_MS, ask, (hits) => setSearch({ sought: query, hits, hasFailed: !hits }))
  }, [query, space, findsMeaning])

  // An emptied field shows the pages again at once.
  return query ? search : NOTHING
}
