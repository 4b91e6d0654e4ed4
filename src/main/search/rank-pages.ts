// Makes one list of the pages that several rankings found.

import type { WikiSearchHit } from '../../shared/contract/knowledge.ts'
import { freshness, pageTime, sourceTime } from '../../shared/dates/source-day.ts'
import { likenessOf } from '../../shared/words/terms.ts'
import { tokenize } from './words.ts'

export interface Candidate {
  hit: WikiSearchHit
  /** The sum of what its places in the rankings are worth. */
  score: number
  /** Its title holds all that was asked for. */
  isTitled: boolean
}

export const SEARCH_LIMIT = 40
const RECENCY_TILT = 0.12
const MMR_LAMBDA = 0.5

/** The best pages: those with the title that was asked for, then by score, with a little more for recent ones. */
export function rankPages(candidates: Candidate[], now = Date.now()): WikiSearchHit[] {
  const tilted = candidates.map((candidate) => {
    const { relPath, title } = candidate.hit
    const tilt = 1 + RECENCY_TILT * freshness(sourceTime(relPath, title, pageTime(candidate.hit)), now)
    return { ...candidate, score: candidate.score * tilt }
  })
  tilted.sort(
    (one, other) =>
      Number(other.isTitled) - Number(one.isTitled) ||
      other.score - one.score ||
      other.hit.mtime - one.hit.mtime,
  )
  return diversified(tilted.slice(0, 2 * SEARCH_LIMIT))
}

/** Puts a page that says the same as one above it further down, so that the first results don't repeat each other. */
function diversified(candidates: Candidate[]): WikiSearchHit[] {
  const pool = candidates.map((candidate) => ({
    ...candidate,
    words: new Set(tokenize(`${candidate.hit.title} ${candidate.hit.snippet}`)),
    /** How like it is to the page above that is most like it. */
    likeness: 0,
  }))
  const worth = ({ isTitled, score, likeness }: (typeof pool)[number]) =>
    (isTitled ? 10 : 0) + score - MMR_LAMBDA * likeness * score

  const picked: WikiSearchHit[] = []
  while (pool.length > 0 && picked.length < SEARCH_LIMIT) {
    let best = 0
    for (let at = 1; at < pool.length; at++) if (worth(pool[at]!) > worth(pool[best]!)) best = at
    const [next] = pool.splice(best, 1)
    picked.push(next!.hit)
    for (const other of pool) other.likeness = Math.max(other.likeness, likenessOf(next!.words, other.words))
  }
  return picked
}
