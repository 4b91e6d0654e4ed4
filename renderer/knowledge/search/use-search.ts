import { useEffect, useState } from 'react'
import type { WikiSearchHit } from '../../../src/shared/contract/knowledge.ts'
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
    let isWanted = true
    const timer = setTimeout(async () => {
      setSearch((last) => (last.hits ? last : { ...NOTHING, sought: query }))
      const scope = space === null || space === ALL ? undefined : { wiki: space }
      const hits = await ombrel.wiki.search({ query, scope }).catch(() => null)
      if (isWanted) setSearch({ sought: query, hits, hasFailed: !hits })
    }, SEARCH_DEBOUNCE_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [query, space, findsMeaning])

  // An emptied field shows the pages again at once.
  return query ? search : NOTHING
}
